-- Who shared a month when it was settled, as JSON: whoever comes, goes or is exempted later changes nothing about it.
ALTER TABLE settlements ADD COLUMN sharers TEXT NOT NULL DEFAULT '[]';
UPDATE settlements SET sharers = (
  SELECT json_group_array(user_id)
  FROM members JOIN (
    SELECT payload ->> 'created_at' AS settled_at FROM changes
    WHERE book_id = settlements.book_id AND entity_type = 'transaction' AND entity_id = transaction_id LIMIT 1
  )
  WHERE book_id = settlements.book_id AND is_settlement_participant
    AND joined_at <= settled_at AND coalesce(left_at > settled_at, 1)
);
