-- What every request of a device led to, kept for good: the same request is never carried out twice.
CREATE TABLE mutations (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  sync_id TEXT NOT NULL,
  request_hash TEXT NOT NULL,
  state TEXT NOT NULL,
  code TEXT,
  message TEXT,
  PRIMARY KEY (user_id, sync_id)
) STRICT, WITHOUT ROWID;

ALTER TABLE changes ADD COLUMN type TEXT AS (payload ->> 'type');
ALTER TABLE changes ADD COLUMN business_kind TEXT AS (payload ->> 'business_kind');
ALTER TABLE changes ADD COLUMN is_initial INTEGER AS (payload ->> 'is_initial');
ALTER TABLE changes ADD COLUMN amount_minor INTEGER AS (payload ->> 'amount_minor');
ALTER TABLE changes ADD COLUMN account_id TEXT AS (payload ->> 'account_id');
ALTER TABLE changes ADD COLUMN batch_id TEXT AS (payload ->> 'batch_id');

CREATE INDEX sums_of_accounts ON changes (book_id, account_id, type, business_kind, is_initial, amount_minor)
  WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';
CREATE INDEX changes_of_batch ON changes (book_id, entity_type, batch_id) WHERE batch_id IS NOT NULL;

CREATE TABLE attachments (
  id TEXT PRIMARY KEY,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  sha256 TEXT NOT NULL,
  media_type TEXT NOT NULL,
  content BLOB NOT NULL,
  UNIQUE (book_id, sha256)
) STRICT;

CREATE TABLE category_tags (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  category_name TEXT NOT NULL,
  tag TEXT NOT NULL,
  UNIQUE (user_id, book_id, category_name, tag)
) STRICT;
