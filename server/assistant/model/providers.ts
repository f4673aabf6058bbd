/*
 * Stores providers with their API keys sealed, and hands them out in two shapes: a description
 * without the key, and a Model whose key can be read. Writes of the plain fields go through
 * columnsOf and rows come back through describe, which reverses the encoding of capabilities and
 * enabled. An id that is not in the table ends in a 404 Refusal from find.
 */
import { randomUUID } from 'node:crypto'
import type { AIProviderConfig, AIProviderPatch, NewAIProvider } from '@/protocol/console/ai'
import type { Database } from '../../database/database'
import { seal, unseal } from '../../database/sealed'
import { Refusal } from '../../requests/refusal'
import type { Model } from './model'

/**
 * A row as the database holds it: capabilities are JSON text and api_key is sealed. Because the
 * rest of a row still carries the key, describe names each field that it lets out.
 */
type Stored = Omit<AIProviderConfig, 'capabilities' | 'enabled'> & {
  capabilities: string
  enabled: 0 | 1
  api_key: Buffer
}

/** As operators see it: without the key. */
const describe = ({ capabilities, enabled, ...row }: Stored): AIProviderConfig => ({
  id: row.id,
  name: row.name,
  provider_type: row.provider_type,
  base_url: row.base_url,
  model: row.model,
  key_version: row.key_version,
  capabilities: JSON.parse(capabilities),
  enabled: Boolean(enabled),
})

export const listProviders = (database: Database) =>
  database.all<Stored>('SELECT * FROM ai_providers ORDER BY position').map(describe)

export const requireProvider = (database: Database, id: string) => describe(find(database, id))

function find(database: Database, id: string): Stored {
  const stored = database.get<Stored>('SELECT * FROM ai_providers WHERE id = ?', id)
  if (!stored) throw new Refusal(404, '这个 Provider 已不存在，请刷新后再试')
  return stored
}

export function addProvider(database: Database, { api_key, ...fields }: NewAIProvider): AIProviderConfig {
  const id = randomUUID()
  database.run(
    `INSERT INTO ai_providers (id, name, provider_type, base_url, model, capabilities, enabled, api_key)
     VALUES (@id, @name, @provider_type, @base_url, @model, @capabilities, @enabled, @api_key)`,
    { id, ...columnsOf(fields), api_key: seal(database, Buffer.from(api_key.trim())) },
  )
  // Read back because key_version is not among the inserted columns.
  return requireProvider(database, id)
}

export function changeProvider(database: Database, id: string, patch: AIProviderPatch): AIProviderConfig {
  // Fields that the patch leaves out keep their stored values. The key is not among the updated
  // columns; only rotateKey replaces it.
  const changed = { ...requireProvider(database, id), ...patch }
  database.run(
    `UPDATE ai_providers SET name = @name, provider_type = @provider_type, base_url = @base_url, model = @model,
       capabilities = @capabilities, enabled = @enabled WHERE id = @id`,
    { id, ...columnsOf(changed) },
  )
  return requireProvider(database, id)
}

/**
 * Stripping slashes at the end lets modelOf append a version: `host/api//` is kept as `host/api`
 * and asked at `host/api/v1`.
 */
const columnsOf = (fields: Omit<NewAIProvider, 'api_key'>) => ({
  name: fields.name.trim(),
  provider_type: fields.provider_type,
  base_url: fields.base_url.replace(/\/+$/, ''),
  model: fields.model.trim(),
  capabilities: JSON.stringify(fields.capabilities),
  enabled: Number(fields.enabled),
})

export function rotateKey(database: Database, id: string, key: string): AIProviderConfig {
  const sealed = seal(database, Buffer.from(key.trim()))
  // The arguments are worked out first, so an unknown id throws before anything is written.
  database.run(
    'UPDATE ai_providers SET api_key = ?, key_version = key_version + 1 WHERE id = ?',
    sealed,
    find(database, id).id,
  )
  return requireProvider(database, id)
}

/** With it go the routes that lead there. */
export const removeProvider = (database: Database, id: string) =>
  database.run('DELETE FROM ai_providers WHERE id = ?', find(database, id).id)

/** How to ask it, for its own model or another one. */
export function modelOf(database: Database, id: string, name = ''): Model {
  const { provider_type, base_url, api_key, ...provider } = find(database, id)
  return {
    provider: id,
    speaksMessages: provider_type === 'anthropic',
    url: needsVersion(provider_type, base_url) ? `${base_url}/v1` : base_url,
    name: name || provider.model || provider.name,
    // Opened when it is needed: without the file that opens it, the rules still answer.
    get key() {
      // Every read unseals again, from the bytes fetched with this row: a Model made before
      // rotateKey keeps the old key.
      return unseal(database, api_key).toString()
    },
  }
}

/**
 * Only a whole path segment counts as a version: `host/v1` stays as it is, while `host/v1beta`
 * still gets `/v1`. Other types are used as written.
 */
const needsVersion = (type: string, url: string) =>
  (type === 'anthropic' || type === 'ollama') && !/\/v\d+(\/|$)/.test(url)
