CREATE TABLE check_ins (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  day TEXT NOT NULL,
  streak INTEGER NOT NULL, -- how many days in a row it was then
  PRIMARY KEY (user_id, day)
) STRICT, WITHOUT ROWID;
