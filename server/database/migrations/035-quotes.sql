-- What one unit of something was worth on a day, in yuan.
CREATE TABLE quotes (
  symbol TEXT NOT NULL,
  day TEXT NOT NULL,
  value TEXT NOT NULL,
  told_at INTEGER NOT NULL, -- when a source first told this value
  PRIMARY KEY (symbol, day)
) STRICT, WITHOUT ROWID;

CREATE TABLE quote_jobs (
  job_key TEXT PRIMARY KEY,
  job_name TEXT NOT NULL,
  interval_minutes INTEGER NOT NULL,
  cron_expr TEXT,
  primary_source TEXT,
  backup_source TEXT,
  is_active INTEGER NOT NULL,
  is_preset INTEGER NOT NULL DEFAULT 0,
  due_minute INTEGER, -- the last one in which it was due, counted from 1970
  last_run INTEGER REFERENCES quote_runs
) STRICT;

-- The log outlives its job.
CREATE TABLE quote_runs (
  id INTEGER PRIMARY KEY,
  job_key TEXT NOT NULL,
  source_name TEXT,
  status TEXT NOT NULL,
  symbols TEXT NOT NULL, -- those that got a value, as a JSON list
  duration_ms INTEGER NOT NULL,
  started_at TEXT NOT NULL,
  summary TEXT,
  error_message TEXT
) STRICT;

INSERT INTO quote_jobs (job_key, job_name, interval_minutes, cron_expr, is_active, is_preset) VALUES
  ('gold_spot', '黄金现货行情', 30, '*/30 9-15 * * 1-5', 0, 1),
  ('etf_quote', '场内 ETF 行情', 60, '0 10-15 * * 1-5', 0, 1),
  ('fund_nav', '公募基金净值', 1440, '0 21 * * *', 0, 1);
