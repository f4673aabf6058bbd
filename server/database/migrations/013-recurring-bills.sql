-- What returns in a book. Deleted bills stay, so that nothing like them is proposed again.
CREATE TABLE recurring_bills (
  position INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  version INTEGER NOT NULL DEFAULT 1,
  merchant_name TEXT NOT NULL,
  payee TEXT NOT NULL, -- by which its charges are known among the records
  amount_minor INTEGER NOT NULL,
  cadence TEXT NOT NULL,
  next_start TEXT,
  next_end TEXT,
  state TEXT NOT NULL, -- ACTIVE, CONFIRMED, PAUSED, CANCELLED
  created_by_ai INTEGER NOT NULL
) STRICT;
CREATE INDEX recurring_bills_of_book ON recurring_bills (book_id, position);

CREATE TABLE bill_detections (
  asked_by TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  month TEXT NOT NULL,
  count INTEGER NOT NULL,
  PRIMARY KEY (asked_by, month)
) STRICT, WITHOUT ROWID;
