/** Each runs once on every household's file, in this order. What has been released is never edited, only followed. */
export const MIGRATIONS = [
  `
  CREATE TABLE users (
    id TEXT PRIMARY KEY,
    phone TEXT NOT NULL UNIQUE,
    password TEXT NOT NULL,
    nickname TEXT,
    avatar_url TEXT,
    role TEXT NOT NULL DEFAULT 'user',
    invite_code TEXT NOT NULL UNIQUE,
    invited_by TEXT REFERENCES users,
    created_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE logins (
    token_digest TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    used_at INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE books (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    currency TEXT NOT NULL,
    seq INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  ) STRICT;

  CREATE TABLE members (
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    role TEXT NOT NULL,
    is_default INTEGER NOT NULL DEFAULT 0,
    joined_at TEXT NOT NULL,
    PRIMARY KEY (user_id, book_id)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX members_of_book ON members (book_id);

  -- All that ever happened in a book, whole and for good: a record, category or account is what its last change says.
  CREATE TABLE changes (
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    seq INTEGER NOT NULL,
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    action TEXT NOT NULL,
    payload TEXT NOT NULL,
    client_mutation_id TEXT,
    replaced_by INTEGER, -- the sequence of the entity's next change
    UNIQUE (book_id, seq)
  ) STRICT;
  CREATE INDEX changes_of_entity ON changes (book_id, entity_type, entity_id, seq);

  CREATE VIEW live AS SELECT * FROM changes WHERE replaced_by IS NULL AND action <> 'DELETE';

  CREATE TABLE preferences (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    name TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (user_id, book_id, name)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- What every request of a device led to, kept for good: the same request is never carried out twice.
  CREATE TABLE mutations (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    sync_id TEXT NOT NULL,
    request_hash TEXT NOT NULL,
    state TEXT NOT NULL,
    code TEXT,
    message TEXT,
    PRIMARY KEY (user_id, sync_id)
  ) STRICT, WITHOUT ROWID;

  ALTER TABLE changes ADD COLUMN type TEXT AS (payload ->> 'type');
  ALTER TABLE changes ADD COLUMN business_kind TEXT AS (payload ->> 'business_kind');
  ALTER TABLE changes ADD COLUMN is_initial INTEGER AS (payload ->> 'is_initial');
  ALTER TABLE changes ADD COLUMN amount_minor INTEGER AS (payload ->> 'amount_minor');
  ALTER TABLE changes ADD COLUMN account_id TEXT AS (payload ->> 'account_id');
  ALTER TABLE changes ADD COLUMN batch_id TEXT AS (payload ->> 'batch_id');

  CREATE INDEX sums_of_accounts ON changes (book_id, account_id, type, business_kind, is_initial, amount_minor)
    WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';
  CREATE INDEX changes_of_batch ON changes (book_id, entity_type, batch_id) WHERE batch_id IS NOT NULL;

  CREATE TABLE attachments (
    id TEXT PRIMARY KEY,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    sha256 TEXT NOT NULL,
    media_type TEXT NOT NULL,
    content BLOB NOT NULL,
    UNIQUE (book_id, sha256)
  ) STRICT;

  CREATE TABLE category_tags (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    category_name TEXT NOT NULL,
    tag TEXT NOT NULL,
    UNIQUE (user_id, book_id, category_name, tag)
  ) STRICT;
  `,
  `
  ALTER TABLE changes ADD COLUMN trans_date TEXT AS (payload ->> 'trans_date');
  ALTER TABLE changes ADD COLUMN category_id TEXT AS (payload ->> 'category_id');
  CREATE INDEX records_of_days ON changes (book_id, trans_date)
    WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';

  CREATE TABLE scheduled_plans (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    plans TEXT NOT NULL,
    PRIMARY KEY (user_id, book_id)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- What each person was given, and what they spent as a negative amount. A balance is the sum of its kind.
  CREATE TABLE point_entries (
    id INTEGER PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    kind TEXT NOT NULL, -- points, ai_points
    amount INTEGER NOT NULL,
    reason TEXT NOT NULL,
    created_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX point_entries_of_user ON point_entries (user_id, kind);
  `,
  `
  -- What the operators tell everybody, or the one person with that phone number.
  CREATE TABLE notices (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    content TEXT NOT NULL,
    category TEXT NOT NULL, -- ANNOUNCEMENT, PROMOTION, REMINDER, SYSTEM
    target_type TEXT NOT NULL, -- ALL, USER
    target_user_phone TEXT,
    action_url TEXT,
    cover_image_url TEXT,
    reward_type TEXT NOT NULL DEFAULT 'NONE', -- NONE, POINTS, AI_POINTS, COMBO
    reward_points INTEGER NOT NULL DEFAULT 0,
    reward_ai_points INTEGER NOT NULL DEFAULT 0,
    reward_expire_days INTEGER NOT NULL DEFAULT 0, -- 0 for a gift that waits for ever
    scheduled_at TEXT,
    sent_at TEXT,
    status TEXT NOT NULL, -- PENDING, SENT, CANCELLED, FAILED
    sent_count INTEGER NOT NULL DEFAULT 0,
    error_msg TEXT
  ) STRICT;
  CREATE INDEX notices_by_time ON notices (status, sent_at);

  CREATE TABLE notice_claims (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    notice_id TEXT NOT NULL REFERENCES notices ON DELETE CASCADE,
    claimed_at TEXT NOT NULL,
    PRIMARY KEY (user_id, notice_id)
  ) STRICT, WITHOUT ROWID;

  INSERT INTO notices (id, title, content, category, target_type, reward_type, reward_points, sent_at, status) VALUES (
    'welcome',
    '欢迎使用禾禾记账',
    '账目先写在您的设备上，**没有网络也照样记**；连上以后，它们会自己同步。' || char(10, 10) || '送您一份小礼物，祝您记账愉快！',
    'ANNOUNCEMENT', 'ALL', 'POINTS', 20, strftime('%Y-%m-%dT%H:%M:%fZ', 'now'), 'SENT'
  );
  `,
  `
  CREATE TABLE user_preferences (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (user_id, name)
  ) STRICT, WITHOUT ROWID;

  -- A skin was chosen for one book. Of several, the one of the book that a person began with now stands in all.
  INSERT OR IGNORE INTO user_preferences
    SELECT user_id, name, value FROM preferences LEFT JOIN members USING (user_id, book_id)
    WHERE name = 'skin_theme' AND value NOT IN ('null', '""', '"default"', '"purple"')
    ORDER BY is_default DESC, book_id;
  DELETE FROM preferences WHERE name = 'skin_theme';

  -- What operators publish for the applications. Of a code above its own, an application offers the package.
  CREATE TABLE releases (
    id INTEGER PRIMARY KEY,
    version_code INTEGER NOT NULL,
    version_name TEXT NOT NULL,
    platform TEXT NOT NULL,
    file_size TEXT NOT NULL DEFAULT '',
    title TEXT NOT NULL DEFAULT '',
    download_url TEXT NOT NULL DEFAULT '',
    backup_download_url TEXT NOT NULL DEFAULT '',
    release_notes TEXT NOT NULL DEFAULT '',
    is_force INTEGER NOT NULL DEFAULT 0,
    is_published INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    release_date TEXT NOT NULL
  ) STRICT;
  INSERT INTO releases (version_code, version_name, platform, is_published, created_at, release_date)
    VALUES (351, 'v2.0.136', 'all', 1, '2027-01-01T00:00:00.000Z', '2027-01-01');

  CREATE TABLE downloads (
    id INTEGER PRIMARY KEY,
    user_id TEXT REFERENCES users ON DELETE CASCADE, -- nobody's for visitors
    ip_address TEXT NOT NULL,
    platform TEXT NOT NULL,
    version_code TEXT NOT NULL,
    invite_code TEXT,
    user_agent TEXT NOT NULL,
    created_at TEXT NOT NULL
  ) STRICT;
  `,
  `
  CREATE TABLE check_ins (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    day TEXT NOT NULL,
    streak INTEGER NOT NULL, -- how many days in a row it was then
    PRIMARY KEY (user_id, day)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  ALTER TABLE logins ADD COLUMN id TEXT;
  UPDATE logins SET id = lower(hex(randomblob(16)));

  -- Wrong passwords, PINs and codes of the last hour, by whom or what they were tried on.
  CREATE TABLE password_trials (
    name TEXT PRIMARY KEY,
    count INTEGER NOT NULL,
    tried_at INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE vaults (
    user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    pin TEXT NOT NULL, -- kept like a password
    wrong_pins INTEGER NOT NULL DEFAULT 0 -- in a row
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE passkeys (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    host TEXT NOT NULL, -- the name of the server for which it was made
    public_key BLOB NOT NULL,
    counter INTEGER NOT NULL,
    transports TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX passkeys_of_user ON passkeys (user_id, host);

  -- What one member of a book has invested. The others don't see it.
  CREATE TABLE holdings (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    created_at TEXT NOT NULL,
    holding TEXT NOT NULL
  ) STRICT;
  CREATE INDEX holdings_of_member ON holdings (user_id, book_id, created_at);

  -- Purchases and redemptions that a device may send again because it never got the answer.
  CREATE TABLE holding_requests (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    key TEXT NOT NULL,
    request_hash TEXT NOT NULL,
    answer TEXT NOT NULL,
    PRIMARY KEY (user_id, key)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  ALTER TABLE members ADD COLUMN can_add INTEGER NOT NULL DEFAULT 1;
  ALTER TABLE members ADD COLUMN can_edit INTEGER NOT NULL DEFAULT 1;
  ALTER TABLE members ADD COLUMN can_delete INTEGER NOT NULL DEFAULT 1;
  ALTER TABLE members ADD COLUMN can_export INTEGER NOT NULL DEFAULT 1;
  -- How the others of the book see them. Without an alias they go by their nickname.
  ALTER TABLE members ADD COLUMN member_alias TEXT;
  ALTER TABLE members ADD COLUMN avatar_emoji TEXT;
  ALTER TABLE members ADD COLUMN is_settlement_participant INTEGER NOT NULL DEFAULT 1;
  -- Whoever has left stays here: their name still stands on what they recorded.
  ALTER TABLE members ADD COLUMN left_at TEXT;

  CREATE TABLE invitations (
    code TEXT PRIMARY KEY,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    invited_by TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    role TEXT NOT NULL,
    is_settlement_participant INTEGER NOT NULL,
    uses_left INTEGER NOT NULL,
    last_day TEXT NOT NULL,
    created_at TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Who made a change, and who made the first one of the same thing: to them it belongs. Until now, to the book's owner.
  ALTER TABLE changes ADD COLUMN made_by TEXT;
  ALTER TABLE changes ADD COLUMN creator_id TEXT;
  ALTER TABLE changes ADD COLUMN changed_at INTEGER;
  UPDATE changes SET (made_by, creator_id) = (
    SELECT user_id, user_id FROM members WHERE members.book_id = changes.book_id AND role = 'owner'
  ), changed_at = unixepoch() * 1000;

  -- The recycle bin. What was cleared with its whole book is not in it.
  ALTER TABLE changes ADD COLUMN is_cleared INTEGER AS (payload ->> 'is_cleared');
  CREATE INDEX deleted_records ON changes (book_id, changed_at)
    WHERE replaced_by IS NULL AND action = 'DELETE' AND entity_type = 'transaction' AND is_cleared IS NULL;

  -- What a record settled: the debt of one month between two people. It stands open again once the record is deleted.
  CREATE TABLE settlements (
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    transaction_id TEXT NOT NULL,
    month TEXT NOT NULL,
    from_user_id TEXT NOT NULL REFERENCES users,
    to_user_id TEXT NOT NULL REFERENCES users,
    PRIMARY KEY (book_id, transaction_id)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX settlements_of_month ON settlements (book_id, month);

  CREATE TABLE invoice_titles (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    title TEXT NOT NULL, -- the whole title as JSON
    is_default INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX invoice_titles_of_user ON invoice_titles (user_id, created_at);
  `,
  `
  -- With these other programs record for a person, and can do nothing else.
  CREATE TABLE access_tokens (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    token_digest TEXT NOT NULL UNIQUE,
    token_prefix TEXT NOT NULL,
    status INTEGER NOT NULL DEFAULT 1, -- 0 once it was taken back
    created_at TEXT NOT NULL,
    last_used_at TEXT,
    use_count INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE INDEX access_tokens_of_user ON access_tokens (user_id, status);

  CREATE TABLE quick_records (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    day TEXT NOT NULL,
    count INTEGER NOT NULL,
    PRIMARY KEY (user_id, day)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- What people talk about with the assistant, in one conversation for each of them in each book.
  CREATE TABLE conversations (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    UNIQUE (user_id, book_id)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE chat_questions (
    position INTEGER PRIMARY KEY,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    message_id TEXT NOT NULL,
    content TEXT NOT NULL,
    asked_at TEXT NOT NULL,
    answer TEXT, -- the whole message as JSON
    UNIQUE (conversation_id, message_id)
  ) STRICT;
  CREATE INDEX chat_questions_by_time ON chat_questions (asked_at);

  CREATE TABLE assistant_prompts (
    user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    prompt TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Every question to a model, without its words.
  CREATE TABLE ai_calls (
    id INTEGER PRIMARY KEY,
    user_id TEXT REFERENCES users ON DELETE SET NULL, -- nobody's for what the server asks for itself
    capability TEXT NOT NULL,
    provider_id TEXT, -- none for the model with which the server was started
    model TEXT NOT NULL,
    input_tokens INTEGER NOT NULL,
    output_tokens INTEGER NOT NULL,
    cost_cny REAL NOT NULL,
    points_deducted INTEGER NOT NULL DEFAULT 0, -- for a whole answer, at its last call
    latency_ms INTEGER NOT NULL,
    status TEXT NOT NULL, -- SUCCESS, FAILED
    error_family TEXT,
    created_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX ai_calls_by_time ON ai_calls (created_at);

  INSERT INTO point_entries (user_id, kind, amount, reason, created_at)
    SELECT id, 'ai_points', 100000, '初始 AI 点数', strftime('%Y-%m-%dT%H:%M:%fZ', 'now') FROM users;
  `,
  `
  -- What was understood of a text or of pictures, until its owner has looked through it and booked it.
  CREATE TABLE ai_drafts (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    book_id TEXT NOT NULL REFERENCES books ON DELETE CASCADE,
    kind TEXT NOT NULL, -- text, receipt, screenshot
    request_key TEXT NOT NULL,
    request TEXT NOT NULL,
    version INTEGER NOT NULL DEFAULT 1,
    result TEXT NOT NULL,
    committed TEXT NOT NULL DEFAULT 'null',
    created_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX ai_drafts_by_request ON ai_drafts (user_id, book_id, kind, request_key);
  CREATE INDEX ai_drafts_by_time ON ai_drafts (created_at);

  CREATE TABLE ai_jobs (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    draft_id TEXT NOT NULL REFERENCES ai_drafts ON DELETE CASCADE,
    state TEXT NOT NULL, -- QUEUED, RUNNING, SUCCEEDED, FAILED, CANCELLED, SUPERSEDED
    error_code TEXT
  ) STRICT;
  CREATE INDEX ai_jobs_of_draft ON ai_jobs (draft_id, position);
  `,
  `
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
  `,
  `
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
  `,
  `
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
  `,
  `
  ALTER TABLE ai_jobs ADD COLUMN was_interrupted INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Sums are read from here alone: no record has to be opened for them.
  ALTER TABLE changes ADD COLUMN trans_hour TEXT AS (substr(payload ->> 'trans_time', 1, 2));
  CREATE INDEX sums_of_days ON changes (
    book_id, trans_date, trans_hour, type, category_id, account_id, business_kind, is_initial, creator_id, amount_minor
  ) WHERE replaced_by IS NULL AND action <> 'DELETE' AND entity_type = 'transaction';
  DROP INDEX records_of_days;

  -- The line of an imported file from which a record came.
  ALTER TABLE changes ADD COLUMN import_line TEXT
    AS (CASE payload ->> 'source_type' WHEN 'CSV_IMPORT' THEN payload ->> 'source_ref' END);
  CREATE INDEX records_of_lines ON changes (book_id, import_line) WHERE import_line IS NOT NULL;
  `,
  `
  -- Answers to deeds that a device may send again because it never got them. They are kept for some days.
  CREATE TABLE answered_requests (
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    key TEXT NOT NULL,
    request_hash TEXT NOT NULL,
    answer TEXT NOT NULL,
    answered_at INTEGER NOT NULL,
    PRIMARY KEY (user_id, key)
  ) STRICT, WITHOUT ROWID;
  DROP TABLE holding_requests;
  `,
  `
  CREATE INDEX downloads_by_address ON downloads (ip_address, created_at);

  -- From where people use their accounts. Nobody is kept waiting there because others guess at their password elsewhere.
  CREATE TABLE homes (
    digest TEXT PRIMARY KEY, -- of the person and the network
    user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    seen_at INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Whoever had to wait was named in the clear. They may try anew.
  DELETE FROM password_trials;
  `,
]
