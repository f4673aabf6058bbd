-- What was added to budgets later, each amount with its reason. Until now every change of a budget held all of them again.
CREATE TABLE budget_adjustments (
  id TEXT PRIMARY KEY,
  book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
  budget_id TEXT NOT NULL,
  delta_minor INTEGER NOT NULL,
  reason TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX adjustments_of_budget ON budget_adjustments (book_id, budget_id);

INSERT INTO budget_adjustments (id, book_id, budget_id, delta_minor, reason, created_at)
  SELECT value ->> 'id', book_id, entity_id, value ->> 'delta_minor', value ->> 'reason', value ->> 'created_at'
  FROM live, json_each(payload, '$.adjustments') WHERE entity_type = 'budget';
UPDATE changes SET payload = json_remove(payload, '$.adjustments') WHERE entity_type = 'budget';
