-- After an older backup came back: how far the device had seen the lost past that has brought back the balances. One that
-- had seen less of it knows none better.
ALTER TABLE books ADD COLUMN held_seq INTEGER NOT NULL DEFAULT 0;
