// Measures what must stay fast, in Chromium, each beside the bare platform in the same run. It prints and judges nothing.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { buildWhenChanged, findBrowser, installPackages, root } from './prepare.mjs'

installPackages()
buildWhenChanged()
const { build } = await import('vite')
const { chromium } = await import('@playwright/test')

await build({
  configFile: false,
  root: join(root, 'bench'),
  base: '/bench/',
  logLevel: 'warn',
  resolve: { alias: { '@': join(root, 'src') } },
  build: { outDir: join(root, 'dist/bench'), emptyOutDir: true, target: 'es2022' },
})

let users = 0
const browser = await chromium.launch({ executablePath: findBrowser() })
const wanted = process.argv.slice(2)
const benches = { startup, saving, opening, scrolling, syncing, figures }
for (const [name, bench] of Object.entries(benches)) {
  if (wanted.length && !wanted.includes(name)) continue
  const { address, stop } = await startServer()
  try {
    await bench(address)
  } finally {
    await stop()
  }
}
await browser.close()

/** What the first visit downloads before anything shows. */
async function startup() {
  const page = readFileSync(join(root, 'dist/page/index.html'), 'utf8')
  const files = [...page.matchAll(/(?:src|href)="\/(assets\/[^"]+\.(?:js|css))"/g)].map(([, file]) => file)
  const size = files.reduce(
    (sum, file) => sum + gzipSync(readFileSync(join(root, 'dist/page', file))).length,
    0,
  )
  print('首次加载（压缩后）', `${size.toLocaleString()} 字节`, '目标 150,000')
}

async function saving(address) {
  const page = await openBench(address)
  print('保存一笔', ratio(await call(page, 'saveRecords', 60)), '至多 3，目标 2')
}

async function opening(address) {
  const page = await openBench(address)
  const result = await call(page, 'openRecords', 100_000, 7)
  print('打开十万笔的账本', ratio(result), '至多 1.5')
  print('其间最长的任务', task(result.longestTask), '至多 50 ms')
}

/** The home page itself, with 5,000 records in this month, moved by a steady hand. */
async function scrolling(address) {
  const page = await openBench(address)
  await call(page, 'fillThisMonth', 5000)
  await page.goto(address)
  await page.getByRole('listitem').first().waitFor()
  await page.waitForTimeout(1000)
  const frames = await page.evaluate(async () => {
    let scroller = document.querySelector('[role=list]')
    while (getComputedStyle(scroller).overflowY !== 'auto') scroller = scroller.parentElement
    const times = []
    let last = await new Promise(requestAnimationFrame)
    for (let frame = 0; frame < 600; frame++) {
      scroller.scrollTop += 60
      const now = await new Promise(requestAnimationFrame)
      times.push(now - last)
      last = now
    }
    return times
  })
  const slow = frames.filter((ms) => ms > 32).length
  print(
    '滚动 5,000 笔的一个月',
    `最长一帧 ${Math.max(...frames).toFixed(1)} ms，超过 32 ms 的 ${slow} 帧`,
    '0 帧',
  )
}

async function syncing(address) {
  const times = {}
  for (const count of [10_000, 20_000]) {
    const phone = `139${String(count).padStart(8, '0')}`
    const one = await openBench(address, phone)
    const pushed = await call(one, 'pushRecords', count)
    const other = await openBench(address)
    const fetched = await call(other, 'fetchRecords', phone, count)
    times[count] = { pushed, ...fetched }
  }
  const [half, whole] = [times[10_000], times[20_000]]
  print(
    '上传两万笔',
    `${speed(whole.pushed)}，是一万笔用时的 ${(whole.pushed / half.pushed).toFixed(2)} 倍`,
    '至多 2.2',
  )
  print(
    '下载两万笔',
    `${speed(whole.took)}，是一万笔用时的 ${(whole.took / half.took).toFixed(2)} 倍`,
    '至多 2.2',
  )
  print('其间最长的任务', task(whole.longestTask), '至多 50 ms')
}

async function figures(address) {
  const page = await openBench(address)
  const small = await call(page, 'costAmong', 1000, 30)
  const large = await call(page, 'readFigures', 100_000, 30)
  print('十万笔中的一个月', ratio(large.month), '至多 2')
  print('搜索每多一个字', ratio(large.letter), '至多 2')
  print('第一次搜索最长的任务', task(large.longestTaskOfFirstSearch), '让出页面')
  print('多一笔后的全部合计', `${large.oneMoreRecord.toFixed(2)} ms，一千笔时 ${small.toFixed(2)} ms`, '相同')
}

async function openBench(address, phone = `138${String(++users).padStart(8, '0')}`) {
  const page = await (await browser.newContext({ viewport: { width: 390, height: 844 } })).newPage()
  // Served beside the application, so that it has its origin and its server.
  await page.route('**/bench/**', (route) => {
    const file = new URL(route.request().url()).pathname.replace(/\/$/, '/index.html')
    const type = { '.js': 'text/javascript', '.css': 'text/css' }[extname(file)] ?? 'text/html; charset=utf-8'
    return route.fulfill({ body: readFileSync(join(root, 'dist', file)), contentType: type })
  })
  await page.goto(`${address}/bench/`)
  await call(page, 'openLedger', phone)
  return page
}

const call = (page, name, ...values) => page.evaluate(([what, how]) => bench[what](...how), [name, values])

async function startServer() {
  const folder = mkdtempSync(join(tmpdir(), 'hehe-bench-'))
  const child = spawn(process.execPath, [join(root, 'dist/server/main.js')], {
    env: { ...process.env, HEHE_DATA: folder, HEHE_PORT: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const address = await new Promise((resolve) =>
    child.stdout.once('data', (text) => resolve(String(text).trim())),
  )
  const stop = async () => {
    const ended = new Promise((resolve) => child.once('exit', resolve))
    child.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
  return { address, stop }
}

function ratio({ ours, bare }) {
  return `${(ours / bare).toFixed(2)} 倍（${ours.toFixed(1)} ms，平台本身 ${bare.toFixed(1)} ms）`
}

function task(ms) {
  return ms ? `${ms.toFixed(0)} ms` : '低于 50 ms'
}

function print(what, result, aim) {
  console.log(`${what}：${result}（${aim}）`)
}

function speed(ms) {
  return `每秒 ${Math.round(20_000 / (ms / 1000)).toLocaleString()} 笔`
}
