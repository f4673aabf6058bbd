import { readdirSync } from 'node:fs'
import { expect, test } from '@playwright/test'
import { emptyDataFolder, startServer } from './server'

test('a stopped server leaves one file, which a backup can replace', async () => {
  const folder = emptyDataFolder()
  const server = await startServer(folder.path)
  const form = { phone: '13800138000', password: '123456' }
  const headers = { 'content-type': 'application/json' }
  await fetch(`${server.address}/api/auth/register`, { method: 'POST', headers, body: JSON.stringify(form) })
  await server.stop()
  expect(readdirSync(folder.path)).toEqual(['ledger.db'])
  folder.remove()
})
