-- The package that was uploaded for a release. It lies in a file beside the database.
CREATE TABLE packages (
  release_id INTEGER PRIMARY KEY REFERENCES releases ON DELETE CASCADE,
  name TEXT NOT NULL
) STRICT;
