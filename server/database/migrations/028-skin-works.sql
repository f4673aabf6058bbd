-- Skins that people have made, version by version. What a version holds never changes.
CREATE TABLE skin_versions (
  number INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE, -- usr_…, by which the skin is worn
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  work TEXT NOT NULL, -- the author's own id for it
  version TEXT NOT NULL,
  digest TEXT NOT NULL,
  state TEXT NOT NULL, -- private, pending, approved, rejected, disabled, withdrawn
  review_note TEXT NOT NULL DEFAULT '',
  -- What lists show of it.
  name TEXT NOT NULL,
  author TEXT NOT NULL, -- as the package says
  license TEXT NOT NULL,
  tag TEXT NOT NULL,
  header_bg TEXT NOT NULL,
  card_bg TEXT NOT NULL,
  picture TEXT, -- its name in the package
  package TEXT, -- gone once it is withdrawn
  UNIQUE (user_id, work, version)
) STRICT;

CREATE INDEX public_skins ON skin_versions (number) WHERE state = 'approved';
