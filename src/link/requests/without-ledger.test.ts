// @vitest-environment node
import { relative, resolve } from 'node:path'
import { build } from 'vite'
import { expect, test } from 'vitest'

/** Everything of ours that a page loads with these files. */
async function modulesBehind(...files: string[]): Promise<string[]> {
  const modules: string[] = []
  await build({
    configFile: false,
    logLevel: 'silent',
    resolve: { alias: { '@': resolve('src') } },
    plugins: [{ name: 'note-modules', moduleParsed: ({ id }) => void modules.push(relative('src', id)) }],
    build: { write: false, minify: false, rollupOptions: { input: files, external: 'vue' } },
  })
  return modules
}

const isOfLedger = (path: string) => /^(storage|ledger)\//.test(path) && path !== 'ledger/failure.ts'

test('a page may ask the server without loading the ledger', { timeout: 30_000 }, async () => {
  const modules = await modulesBehind('src/link/requests/request.ts', 'src/link/requests/ask-server.ts')
  expect(modules).toContain('platform/app-storage.ts')
  expect(modules.filter(isOfLedger)).toEqual([])
})
