CREATE TABLE user_preferences (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  value TEXT NOT NULL,
  PRIMARY KEY (user_id, name)
) STRICT, WITHOUT ROWID;

-- A skin was chosen for one book. Of several, the one of the book that a person began with now stands in all.
INSERT OR IGNORE INTO user_preferences
  SELECT user_id, name, value FROM preferences LEFT JOIN members USING (user_id, book_id)
  WHERE name = 'skin_theme' AND value NOT IN ('null', '""', '"default"', '"purple"')
  ORDER BY is_default DESC, book_id;
DELETE FROM preferences WHERE name = 'skin_theme';

-- What operators publish for the applications. Of a code above its own, an application offers the package.
CREATE TABLE releases (
  id INTEGER PRIMARY KEY,
  version_code INTEGER NOT NULL,
  version_name TEXT NOT NULL,
  platform TEXT NOT NULL,
  file_size TEXT NOT NULL DEFAULT '',
  title TEXT NOT NULL DEFAULT '',
  download_url TEXT NOT NULL DEFAULT '',
  backup_download_url TEXT NOT NULL DEFAULT '',
  release_notes TEXT NOT NULL DEFAULT '',
  is_force INTEGER NOT NULL DEFAULT 0,
  is_published INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  release_date TEXT NOT NULL
) STRICT;
INSERT INTO releases (version_code, version_name, platform, is_published, created_at, release_date)
  VALUES (351, 'v2.0.136', 'all', 1, '2027-01-01T00:00:00.000Z', '2027-01-01');

CREATE TABLE downloads (
  id INTEGER PRIMARY KEY,
  user_id TEXT REFERENCES users ON DELETE CASCADE, -- nobody's for visitors
  ip_address TEXT NOT NULL,
  platform TEXT NOT NULL,
  version_code TEXT NOT NULL,
  invite_code TEXT,
  user_agent TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT;
