-- What each person was given, and what they spent as a negative amount. A balance is the sum of its kind.
CREATE TABLE point_entries (
  id INTEGER PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  kind TEXT NOT NULL, -- points, ai_points
  amount INTEGER NOT NULL,
  reason TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX point_entries_of_user ON point_entries (user_id, kind);
