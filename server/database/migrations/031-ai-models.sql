-- What operators have set for the whole household.
CREATE TABLE settings (
  name TEXT PRIMARY KEY,
  value TEXT NOT NULL -- as JSON
) STRICT, WITHOUT ROWID;

-- The models that they have added to the one with which the server is started.
CREATE TABLE ai_providers (
  position INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE,
  name TEXT NOT NULL,
  provider_type TEXT NOT NULL,
  base_url TEXT NOT NULL,
  model TEXT NOT NULL,
  api_key BLOB NOT NULL, -- sealed
  key_version INTEGER NOT NULL DEFAULT 1,
  capabilities TEXT NOT NULL, -- as JSON
  enabled INTEGER NOT NULL
) STRICT;

-- What each of them is asked for.
CREATE TABLE ai_routes (
  position INTEGER PRIMARY KEY,
  capability TEXT NOT NULL,
  provider_id TEXT NOT NULL REFERENCES ai_providers (id) ON DELETE CASCADE,
  model TEXT NOT NULL,
  priority INTEGER NOT NULL,
  timeout_ms INTEGER NOT NULL,
  max_attempts INTEGER NOT NULL
) STRICT;
