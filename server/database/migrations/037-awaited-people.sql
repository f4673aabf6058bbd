-- People whom records name that devices have brought back, though the book does not know them: they joined it after the
-- backup from which it came back. Once they join again, all that names them counts for them.
CREATE TABLE awaited_people (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  user_id TEXT NOT NULL, -- the server may not know them at all
  name TEXT,
  emoji TEXT,
  awaited_since TEXT NOT NULL,
  PRIMARY KEY (book_id, user_id)
) STRICT, WITHOUT ROWID;

-- A debt may be theirs, too. One that no reader of the month could understand is left out.
CREATE TABLE settled_debts (
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  transaction_id TEXT NOT NULL,
  month TEXT NOT NULL,
  from_user_id TEXT NOT NULL,
  to_user_id TEXT NOT NULL,
  sharers TEXT NOT NULL, -- all who shared the month when it was settled, as JSON
  PRIMARY KEY (book_id, transaction_id)
) STRICT, WITHOUT ROWID;
INSERT INTO settled_debts SELECT book_id, transaction_id, month, from_user_id, to_user_id, sharers
  FROM settlements WHERE json_type(sharers) = 'array';
DROP TABLE settlements;
ALTER TABLE settled_debts RENAME TO settlements;
CREATE INDEX settlements_of_month ON settlements (book_id, month);
