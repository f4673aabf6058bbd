-- By these the server and a device know whether they mean the same past. A backup that comes back lacks those drawn since.
CREATE TABLE pasts (id TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;

-- Somebody has deleted these records, and the server has lost them. Others may still bring them back.
CREATE TABLE early_deletions (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  transaction_id TEXT NOT NULL,
  PRIMARY KEY (book_id, transaction_id)
) STRICT, WITHOUT ROWID;
