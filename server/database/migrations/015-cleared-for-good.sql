-- Changes that were told to the devices once more, under a later number.
CREATE TABLE repeats (
  book_id TEXT NOT NULL,
  change_seq INTEGER NOT NULL,
  client_mutation_id TEXT NOT NULL, -- of the request that led to it, or empty
  seq INTEGER NOT NULL,
  PRIMARY KEY (book_id, change_seq, client_mutation_id),
  FOREIGN KEY (book_id, change_seq) REFERENCES changes (book_id, seq) ON DELETE CASCADE
) STRICT, WITHOUT ROWID;
CREATE INDEX repeats_by_seq ON repeats (book_id, seq);

-- Of records that were cleared with their whole book nothing is left but what keeps them away.
DELETE FROM changes WHERE replaced_by IS NOT NULL AND entity_type = 'transaction' AND EXISTS (
  SELECT 1 FROM changes AS latest
  WHERE latest.book_id = changes.book_id AND latest.entity_type = changes.entity_type
    AND latest.entity_id = changes.entity_id AND latest.replaced_by IS NULL AND latest.is_cleared
);
DELETE FROM settlements WHERE EXISTS (
  SELECT 1 FROM changes WHERE book_id = settlements.book_id AND entity_type = 'transaction'
    AND entity_id = transaction_id AND replaced_by IS NULL AND is_cleared
);
UPDATE changes SET creator_id = made_by, payload = json_object(
  'id', entity_id, 'book_id', book_id, 'version', payload ->> 'version', 'batch_id', batch_id,
  'is_deleted', 1, 'is_cleared', 1
) WHERE entity_type = 'transaction' AND replaced_by IS NULL AND is_cleared;
