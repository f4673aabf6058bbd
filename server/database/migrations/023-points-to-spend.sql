-- A streak follows from the days: one that is made up later joins those around it.
ALTER TABLE check_ins DROP COLUMN streak;

-- Who has had the point for their first record of a day.
CREATE TABLE record_gifts (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  day TEXT NOT NULL,
  PRIMARY KEY (user_id, day)
) STRICT, WITHOUT ROWID;
