// @vitest-environment node
import { relative, resolve } from 'node:path'
import { build } from 'vite'
import { expect, test } from 'vitest'

/** Everything of ours that a page loads with this file. */
async function modulesBehind(file: string): Promise<string[]> {
  const modules: string[] = []
  await build({
    configFile: false,
    logLevel: 'silent',
    resolve: { alias: { '@': resolve('src') } },
    plugins: [{ name: 'note-modules', moduleParsed: ({ id }) => void modules.push(relative('src', id)) }],
    build: { write: false, minify: false, rollupOptions: { input: file, external: 'vue' } },
  })
  return modules
}

const isOfLedger = (path: string) => /^(storage|ledger)\//.test(path)

test('a page may ask the server without loading the ledger', { timeout: 30_000 }, async () => {
  const modules = await modulesBehind('src/link/requests/ask.ts')
  expect(modules).toContain('platform/app-storage.ts')
  expect(modules.filter(isOfLedger)).toEqual([])
})
