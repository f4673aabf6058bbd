-- Who had been in a book that was deleted with its owner: their devices may not have heard yet that they left it.
CREATE TABLE former_members (
  book_id TEXT NOT NULL,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  PRIMARY KEY (user_id, book_id)
) STRICT, WITHOUT ROWID;
