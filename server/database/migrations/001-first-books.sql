CREATE TABLE users (
  id TEXT PRIMARY KEY,
  phone TEXT NOT NULL UNIQUE,
  password TEXT NOT NULL,
  nickname TEXT,
  avatar_url TEXT,
  role TEXT NOT NULL DEFAULT 'user',
  invite_code TEXT NOT NULL UNIQUE,
  invited_by TEXT REFERENCES users,
  created_at TEXT NOT NULL
) STRICT;

CREATE TABLE logins (
  token_digest TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  used_at INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE books (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  currency TEXT NOT NULL,
  seq INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL
) STRICT;

CREATE TABLE members (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  role TEXT NOT NULL,
  is_default INTEGER NOT NULL DEFAULT 0,
  joined_at TEXT NOT NULL,
  PRIMARY KEY (user_id, book_id)
) STRICT, WITHOUT ROWID;
CREATE INDEX members_of_book ON members (book_id);

-- All that ever happened in a book, whole and for good: a record, category or account is what its last change says.
CREATE TABLE changes (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  seq INTEGER NOT NULL,
  entity_type TEXT NOT NULL,
  entity_id TEXT NOT NULL,
  action TEXT NOT NULL,
  payload TEXT NOT NULL,
  client_mutation_id TEXT,
  replaced_by INTEGER, -- the sequence of the entity's next change
  UNIQUE (book_id, seq)
) STRICT;
CREATE INDEX changes_of_entity ON changes (book_id, entity_type, entity_id, seq);

CREATE VIEW live AS SELECT * FROM changes WHERE replaced_by IS NULL AND action <> 'DELETE';

CREATE TABLE preferences (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  name TEXT NOT NULL,
  value TEXT NOT NULL,
  PRIMARY KEY (user_id, book_id, name)
) STRICT, WITHOUT ROWID;
