-- Operators ban a token, and can undo it. What its owner has taken back stays so.
ALTER TABLE access_tokens ADD COLUMN is_banned INTEGER NOT NULL DEFAULT 0;
