-- The pictures in what operators tell. Whoever knows the name of one may see it.
CREATE TABLE notice_images (
  name TEXT PRIMARY KEY,
  media_type TEXT NOT NULL,
  content BLOB NOT NULL
) STRICT;
