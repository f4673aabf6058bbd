// Servers and devices to measure with. Each has a folder of its own and is gone when `clearStage` has run.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { chromium } from '@playwright/test'
import { findBrowser, root } from '../scripts/prepare.mjs'

const TYPES = { '.js': 'text/javascript', '.css': 'text/css', '.html': 'text/html; charset=utf-8' }

const clearing = []
let devices = 0

export async function clearStage() {
  while (clearing.length) await clearing.pop()()
}

/** The household of a folder, or an empty one. Gives its address. */
export async function startServer(folder = newFolder()) {
  const child = spawn(process.execPath, [join(root, 'dist/server/main.js')], {
    env: { ...process.env, HEHE_DATA: folder, HEHE_PORT: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  clearing.push(async () => {
    const ended = new Promise((resolve) => child.once('exit', resolve))
    child.kill()
    await ended
  })
  return new Promise((resolve) => child.stdout.once('data', (text) => resolve(String(text).trim())))
}

/** A phone with a user and a ledger of its own, kept on the disk as on any phone. `call` runs what `bench/page.ts` offers. */
export async function openDevice(address, phone = `138${String(++devices).padStart(8, '0')}`) {
  const browser = await chromium.launchPersistentContext(newFolder(), {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 844 },
    // It would answer for pages that are served here.
    serviceWorkers: 'block',
  })
  clearing.push(() => browser.close())
  const page = browser.pages()[0]
  await page.route('**/bench/**', serveBench)
  await page.goto(`${address}/bench/index.html`)
  const call = (name, ...values) => page.evaluate(([what, how]) => bench[what](...how), [name, values])
  await call('openLedger', phone)
  return { page, phone, call }
}

/** Served beside the application, so that it has its origin and its server. */
function serveBench(route) {
  const file = new URL(route.request().url()).pathname
  return route.fulfill({
    body: readFileSync(join(root, 'dist', file)),
    contentType: TYPES[extname(file)],
    // A page on its own gets a clock of microseconds; others get one of tenths of a millisecond.
    headers: { 'Cross-Origin-Opener-Policy': 'same-origin', 'Cross-Origin-Embedder-Policy': 'require-corp' },
  })
}

export function newFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'hehe-bench-'))
  clearing.push(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}
