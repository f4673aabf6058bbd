-- Sums are read from here alone: no record has to be opened for them.
ALTER TABLE changes ADD COLUMN trans_hour TEXT AS (substr(payload ->> 'trans_time', 1, 2));
CREATE INDEX sums_of_days ON changes (
  book_id, trans_date, trans_hour, type, category_id, account_id, business_kind, is_initial, creator_id, amount_minor
) WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';
DROP INDEX records_of_days;

-- The line of an imported file from which a record came.
ALTER TABLE changes ADD COLUMN import_line TEXT
  AS (CASE payload ->> 'source_type' WHEN 'CSV_IMPORT' THEN payload ->> 'source_ref' END);
CREATE INDEX records_of_lines ON changes (book_id, import_line) WHERE import_line IS NOT NULL;
