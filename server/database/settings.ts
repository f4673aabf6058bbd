import type { Database } from './database'

/** What operators have set for the whole household, by its name; nothing where they have left it as it was. */
export function readSetting<Value>(database: Database, name: string): Value | undefined {
  const stored = database.get<{ value: string }>('SELECT value FROM settings WHERE name = ?', name)
  return stored && (JSON.parse(stored.value) as Value)
}

export function keepSetting(database: Database, name: string, value: unknown) {
  database.run('INSERT OR REPLACE INTO settings VALUES (?, ?)', name, JSON.stringify(value))
}
