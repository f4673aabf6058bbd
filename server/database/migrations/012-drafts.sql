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
