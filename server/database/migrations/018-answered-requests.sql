-- Answers to deeds that a device may send again because it never got them. They are kept for some days.
CREATE TABLE answered_requests (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  key TEXT NOT NULL,
  request_hash TEXT NOT NULL,
  answer TEXT NOT NULL,
  answered_at INTEGER NOT NULL,
  PRIMARY KEY (user_id, key)
) STRICT, WITHOUT ROWID;
DROP TABLE holding_requests;
