-- Devices that exchange drafts which the server cannot read. Their public keys are kept as they were sent.
CREATE TABLE encrypted_devices (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  name TEXT NOT NULL,
  fingerprint TEXT NOT NULL,
  encryption_jwk TEXT NOT NULL,
  signing_jwk TEXT NOT NULL
) STRICT, WITHOUT ROWID;

-- Those that take part in a book. The book's own epoch is the highest of them.
CREATE TABLE encrypted_participants (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  device_id TEXT NOT NULL REFERENCES encrypted_devices ON DELETE CASCADE,
  epoch INTEGER NOT NULL DEFAULT 0, -- of the last key that it was given
  is_revoked INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (book_id, device_id)
) STRICT, WITHOUT ROWID;

-- The keys of a book, each encrypted for one device alone.
CREATE TABLE encrypted_keys (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  device_id TEXT NOT NULL REFERENCES encrypted_devices ON DELETE CASCADE,
  epoch INTEGER NOT NULL,
  wrapped_key TEXT NOT NULL,
  PRIMARY KEY (book_id, device_id, epoch)
) STRICT, WITHOUT ROWID;

CREATE TABLE encrypted_packets (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  seq INTEGER NOT NULL,
  mutation_id TEXT NOT NULL,
  device_id TEXT NOT NULL REFERENCES encrypted_devices ON DELETE CASCADE,
  packet TEXT NOT NULL, -- as the device has signed it
  PRIMARY KEY (book_id, seq),
  UNIQUE (book_id, mutation_id)
) STRICT;
