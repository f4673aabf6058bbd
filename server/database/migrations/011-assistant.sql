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
