CREATE INDEX downloads_by_address ON downloads (ip_address, created_at);

-- From where people use their accounts. Nobody is kept waiting there because others guess at their password elsewhere.
CREATE TABLE homes (
  digest TEXT PRIMARY KEY, -- of the person and the network
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  seen_at INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

-- Whoever had to wait was named in the clear. They may try anew.
DELETE FROM password_trials;
