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
