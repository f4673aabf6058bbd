ALTER TABLE members ADD COLUMN can_add INTEGER NOT NULL DEFAULT 1;
ALTER TABLE members ADD COLUMN can_edit INTEGER NOT NULL DEFAULT 1;
ALTER TABLE members ADD COLUMN can_delete INTEGER NOT NULL DEFAULT 1;
ALTER TABLE members ADD COLUMN can_export INTEGER NOT NULL DEFAULT 1;
-- How the others of the book see them. Without an alias they go by their nickname.
ALTER TABLE members ADD COLUMN member_alias TEXT;
ALTER TABLE members ADD COLUMN avatar_emoji TEXT;
ALTER TABLE members ADD COLUMN is_settlement_participant INTEGER NOT NULL DEFAULT 1;
-- Whoever has left stays here: their name still stands on what they recorded.
ALTER TABLE members ADD COLUMN left_at TEXT;

CREATE TABLE invitations (
  code TEXT PRIMARY KEY,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  invited_by TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  role TEXT NOT NULL,
  is_settlement_participant INTEGER NOT NULL,
  uses_left INTEGER NOT NULL,
  last_day TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;

-- Who made a change, and who made the first one of the same thing: to them it belongs. Until now, to the book's owner.
ALTER TABLE changes ADD COLUMN made_by TEXT;
ALTER TABLE changes ADD COLUMN creator_id TEXT;
ALTER TABLE changes ADD COLUMN changed_at INTEGER;
UPDATE changes SET (made_by, creator_id) = (
  SELECT user_id, user_id FROM members WHERE members.book_id = changes.book_id AND role = 'owner'
), changed_at = unixepoch() * 1000;

-- The recycle bin. What was cleared with its whole book is not in it.
ALTER TABLE changes ADD COLUMN is_cleared INTEGER AS (payload ->> 'is_cleared');
CREATE INDEX deleted_records ON changes (book_id, changed_at)
  WHERE replaced_by IS NULL AND action = 'DELETE' AND entity_type = 'transaction' AND is_cleared IS NULL;

-- What a record settled: the debt of one month between two people. It stands open again once the record is deleted.
CREATE TABLE settlements (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  transaction_id TEXT NOT NULL,
  month TEXT NOT NULL,
  from_user_id TEXT NOT NULL REFERENCES users,
  to_user_id TEXT NOT NULL REFERENCES users,
  PRIMARY KEY (book_id, transaction_id)
) STRICT, WITHOUT ROWID;
CREATE INDEX settlements_of_month ON settlements (book_id, month);

CREATE TABLE invoice_titles (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  title TEXT NOT NULL, -- the whole title as JSON
  is_default INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX invoice_titles_of_user ON invoice_titles (user_id, created_at);
