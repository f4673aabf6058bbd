-- The private address under which the ledger opens in borrowed browsers. There is at most one.
CREATE TABLE web_entry (
  only_one INTEGER PRIMARY KEY CHECK (only_one = 1),
  secret BLOB NOT NULL -- sealed
) STRICT;

-- These logins go with the address.
ALTER TABLE logins ADD COLUMN by_web_entry INTEGER NOT NULL DEFAULT 0;
