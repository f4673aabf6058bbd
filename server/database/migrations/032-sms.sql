-- How codes reach a phone. There is at most one way.
CREATE TABLE sms_gateway (
  only_one INTEGER PRIMARY KEY CHECK (only_one = 1),
  settings TEXT NOT NULL, -- as JSON, without the secret
  secret BLOB -- sealed
) STRICT;

-- Each message with a code. The last one of a phone counts.
CREATE TABLE sms_codes (
  id INTEGER PRIMARY KEY,
  phone TEXT NOT NULL,
  digest TEXT NOT NULL,
  sent_at INTEGER NOT NULL,
  ends_at INTEGER NOT NULL,
  tries_left INTEGER NOT NULL
) STRICT;
