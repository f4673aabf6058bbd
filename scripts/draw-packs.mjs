// Draws the five official skins and packs them into public/assets/skin-packs/, with their sizes and digests beside their
// names. Another Chromium may pack them otherwise, so all of it is written in one run. By hand, after a change:
//   node scripts/draw-packs.mjs
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { createServer } from 'vite'
import { findBrowser, root } from './prepare.mjs'

// The browser takes the modules of the application as they stand.
const server = await createServer({
  configFile: false,
  root,
  appType: 'custom',
  logLevel: 'warn',
  resolve: { alias: { '@': join(root, 'src') } },
  optimizeDeps: { noDiscovery: true },
  server: { hmr: false, watch: null },
})
await server.listen()
const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage()
await page.goto(`${server.resolvedUrls.local[0]}robots.txt`)

const folder = join(root, 'public/assets/skin-packs')
mkdirSync(folder, { recursive: true })
const archives = {}
for (const id of await page.evaluate(async () => (await import('/scripts/packs/make-pack.mjs')).packs)) {
  const { preview, archive, facts } = await page.evaluate(
    async (name) => (await import('/scripts/packs/make-pack.mjs')).makePack(name),
    id,
  )
  writeFileSync(join(folder, `${id}.webp`), preview, 'base64')
  writeFileSync(join(folder, `${id}-1.0.0.zip`), archive, 'base64')
  archives[id] = facts
}
const list = JSON.stringify(archives, undefined, 2)
writeFileSync(join(root, 'src/ledger/skins/packs/official-archives.json'), `${list}\n`)

await browser.close()
await server.close()
