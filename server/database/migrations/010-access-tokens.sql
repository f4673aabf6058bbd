-- With these other programs record for a person, and can do nothing else.
CREATE TABLE access_tokens (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  token_digest TEXT NOT NULL UNIQUE,
  token_prefix TEXT NOT NULL,
  status INTEGER NOT NULL DEFAULT 1, -- 0 once it was taken back
  created_at TEXT NOT NULL,
  last_used_at TEXT,
  use_count INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE INDEX access_tokens_of_user ON access_tokens (user_id, status);

CREATE TABLE quick_records (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  day TEXT NOT NULL,
  count INTEGER NOT NULL,
  PRIMARY KEY (user_id, day)
) STRICT, WITHOUT ROWID;
