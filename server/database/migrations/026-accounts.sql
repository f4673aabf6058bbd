ALTER TABLE users ADD COLUMN status INTEGER NOT NULL DEFAULT 1; -- 0 banned, -1 archived, -2 deleted
-- To whom a login belongs that has no book of its own.
ALTER TABLE users ADD COLUMN main_account TEXT REFERENCES users ON DELETE SET NULL;

-- Everybody who has an account. Of the deleted, an empty row keeps the id for what they recorded in the books of others.
CREATE VIEW people AS SELECT * FROM users WHERE status > -2;
