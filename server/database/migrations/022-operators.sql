-- How an operator's browser finds the console: by a link of their own.
CREATE TABLE operator_links (
  user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  token_digest TEXT NOT NULL UNIQUE
) STRICT, WITHOUT ROWID;

-- The browsers that came by one, whoever signs in there. They go with their link.
CREATE TABLE console_passes (
  digest TEXT PRIMARY KEY,
  link TEXT NOT NULL REFERENCES operator_links (token_digest) ON DELETE CASCADE,
  ends_at INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

-- The login of an operator ends at a fixed time, also while it is used.
ALTER TABLE logins ADD COLUMN ends_at INTEGER;

CREATE TABLE second_factors (
  user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  secret BLOB NOT NULL, -- sealed
  -- The time step of the last code that served for each.
  sign_in_step INTEGER NOT NULL DEFAULT 0,
  unlock_step INTEGER NOT NULL DEFAULT 0
) STRICT, WITHOUT ROWID;

CREATE TABLE recovery_codes (
  user_id TEXT NOT NULL REFERENCES second_factors ON DELETE CASCADE,
  digest TEXT NOT NULL,
  PRIMARY KEY (user_id, digest)
) STRICT, WITHOUT ROWID;

-- It outlives the accounts that it names.
CREATE TABLE operator_log (
  id INTEGER PRIMARY KEY,
  done_at TEXT NOT NULL,
  operator TEXT NOT NULL,
  deed TEXT NOT NULL,
  address TEXT NOT NULL,
  browser TEXT NOT NULL
) STRICT;
