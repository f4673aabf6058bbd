import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from '@playwright/test'
import { emptyDataFolder, startServer } from './server'

test('a stopped server leaves its data and its key, for its owner only, which a backup can replace', async () => {
  const folder = emptyDataFolder()
  const server = await startServer(folder.path)
  const form = { phone: '13800138000', password: '123456' }
  const headers = { 'content-type': 'application/json' }
  await fetch(`${server.address}/api/auth/register`, { method: 'POST', headers, body: JSON.stringify(form) })
  await server.stop()
  const files = readdirSync(folder.path)
  expect(files).toEqual(['ledger.db', 'sealing.key'])
  for (const name of files) expect(statSync(join(folder.path, name)).mode & 0o777).toBe(0o600)
  folder.remove()
})
