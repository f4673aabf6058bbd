ALTER TABLE changes ADD COLUMN trans_date TEXT AS (payload ->> 'trans_date');
ALTER TABLE changes ADD COLUMN category_id TEXT AS (payload ->> 'category_id');
CREATE INDEX records_of_days ON changes (book_id, trans_date)
  WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';

CREATE TABLE scheduled_plans (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  plans TEXT NOT NULL,
  PRIMARY KEY (user_id, book_id)
) STRICT, WITHOUT ROWID;
