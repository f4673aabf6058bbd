ALTER TABLE logins ADD COLUMN id TEXT;
UPDATE logins SET id = lower(hex(randomblob(16)));

-- Wrong passwords, PINs and codes of the last hour, by whom or what they were tried on.
CREATE TABLE password_trials (
  name TEXT PRIMARY KEY,
  count INTEGER NOT NULL,
  tried_at INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE vaults (
  user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  pin TEXT NOT NULL, -- kept like a password
  wrong_pins INTEGER NOT NULL DEFAULT 0 -- in a row
) STRICT, WITHOUT ROWID;

CREATE TABLE passkeys (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  host TEXT NOT NULL, -- the name of the server for which it was made
  public_key BLOB NOT NULL,
  counter INTEGER NOT NULL,
  transports TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX passkeys_of_user ON passkeys (user_id, host);

-- What one member of a book has invested. The others don't see it.
CREATE TABLE holdings (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  created_at TEXT NOT NULL,
  holding TEXT NOT NULL
) STRICT;
CREATE INDEX holdings_of_member ON holdings (user_id, book_id, created_at);

-- Purchases and redemptions that a device may send again because it never got the answer.
CREATE TABLE holding_requests (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  key TEXT NOT NULL,
  request_hash TEXT NOT NULL,
  answer TEXT NOT NULL,
  PRIMARY KEY (user_id, key)
) STRICT, WITHOUT ROWID;
