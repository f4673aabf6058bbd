-- Operators look through the records of all books, the newest first.
CREATE INDEX records_by_day ON changes (trans_date, entity_id)
  WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';
