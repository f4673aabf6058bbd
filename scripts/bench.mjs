// Measures what must stay fast, in Chromium, each beside the bare platform in the same run. It prints and judges nothing.
// `npm run bench -- syncing` runs one of them.
import { get } from 'node:http'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { countDraws } from '../bench/count-draws.mjs'
import { watchStart } from '../bench/watch-start.mjs'
import { buildWhenChanged, installPackages, root } from './prepare.mjs'

installPackages()
buildWhenChanged()
const { build } = await import('vite')
const { clearStage, newFolder, openDevice, startServer } = await import('../bench/stage.mjs')

await build({
  configFile: false,
  root: join(root, 'bench'),
  base: '/bench/',
  logLevel: 'warn',
  resolve: { alias: { '@': join(root, 'src') } },
  build: { outDir: join(root, 'dist/bench'), emptyOutDir: true, target: 'es2022' },
})

const PIN = '246810'
const wanted = process.argv.slice(2)
for (const bench of [
  startup,
  starting,
  aging,
  saving,
  opening,
  unlocking,
  scrolling,
  drawing,
  syncing,
  figures,
  badges,
  captures,
  asking,
  waiting,
  reconciling,
  packing,
  continuing,
]) {
  if (wanted.length && !wanted.includes(bench.name)) continue
  try {
    await bench()
  } finally {
    await clearStage()
  }
}

/** What comes over the wire at the first visit before anything shows. */
async function startup() {
  const address = await startServer()
  const page = await (await fetch(address)).text()
  const files = [...page.matchAll(/(?:src|href)="(\/assets\/[^"]+\.(?:js|css))"/g)].map(([, file]) => file)
  const sizes = await Promise.all(['/', ...files].map((file) => bytesSent(address + file)))
  const size = sizes.reduce((sum, one) => sum + one, 0)
  print('首次打开（实际传输）', `${size.toLocaleString()} 字节`, '至多 150,000')
}

function bytesSent(url) {
  return new Promise((resolve, reject) => {
    const request = get(url, { headers: { 'accept-encoding': 'gzip, br' } }, async (reply) => {
      let size = 0
      for await (const part of reply) size += part.length
      resolve(size)
    })
    request.on('error', reject)
  })
}

/** Opening the page, in turn without a login, with an empty ledger and with a large one. */
async function starting() {
  const address = await startServer()
  const [login, empty, large] = [
    await openDevice(address),
    await openDevice(address),
    await openDevice(address),
  ]
  await login.page.evaluate(() => [localStorage, sessionStorage].forEach((storage) => storage.clear()))
  await large.call('fillTenYears', 10_000)
  const devices = [login, empty, large]
  for (const { page } of devices) {
    await page.addInitScript(watchStart)
    await startAt(page, address)
  }

  const starts = devices.map(() => [])
  for (let round = 0; round < 9; round++) {
    for (const [index, { page }] of devices.entries()) starts[index].push(await startAt(page, address))
  }
  const [atLogin, withNone, withMany] = starts.map((those) => ({
    shownAfter: median(those.map(({ shownAfter }) => shownAfter)),
    longestTask: median(those.map(({ longestTask }) => longestTask)),
  }))
  const times = `${withMany.shownAfter.toFixed(0)} ms，空账本 ${withNone.shownAfter.toFixed(0)} ms`
  const slower = (withMany.shownAfter / withNone.shownAfter).toFixed(2)
  print('一万笔的账本显示当月', `${slower} 倍（${times}）`, '至多 1.3')
  print('启动时最长的任务，登录页', task(atLogin.longestTask), '至多 50 ms')
  print('启动时最长的任务，一万笔的账本', task(withMany.longestTask), '至多 50 ms')
}

/**
 * As from the home screen of a phone: in a new process, which remembers nothing of the page. Whoever asks the page while it
 * starts gives it work, so it is left alone until all is over.
 */
async function startAt(page, address, timesSlower = 1) {
  await page.goto('about:blank')
  // Each process begins at full speed.
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: timesSlower })
  await page.goto(address)
  await page.waitForTimeout(5000)
  const result = await page.evaluate(() => start)
  await browser.detach()
  return result
}

/** The same on an old phone: its processor is six times slower. At the first visit no file is there yet. */
async function aging() {
  const address = await startServer()
  const [visitor, owner] = [await openDevice(address), await openDevice(address)]
  await visitor.page.evaluate(() => [localStorage, sessionStorage].forEach((storage) => storage.clear()))
  await owner.call('fillTenYears', 10_000)
  for (const { page } of [visitor, owner]) {
    // Whoever answers for the bench page keeps the browser from remembering its files.
    await page.unroute('**/bench/**')
    await page.addInitScript(watchStart)
    await startAt(page, address)
  }
  const browser = await visitor.page.context().newCDPSession(visitor.page)

  const [visits, starts] = [[], []]
  for (let round = 0; round < 5; round++) {
    await browser.send('Network.clearBrowserCache')
    visits.push(await startAt(visitor.page, address, 6))
    starts.push(await startAt(owner.page, address, 6))
  }
  const shownAfter = median(starts.map((start) => start.shownAfter))
  print('旧手机显示当月', `${shownAfter.toFixed(0)} ms`, '至多 500 ms')
  for (const [what, those] of Object.entries({ 启动: starts, 首次打开: visits })) {
    const longest = median(those.map(({ longestTask }) => longestTask))
    print(`旧手机${what}时最长的任务`, task(longest), '至多 150 ms')
  }
}

async function saving() {
  const { call } = await openDevice(await startServer())
  print('保存一笔', ratio(await call('saveRecords', 100)), '至多 3，目标 2')
}

async function opening() {
  const { call } = await openDevice(await startServer())
  const result = await call('openRecords', 100_000, 7)
  print('打开十万笔的账本', ratio(result), '至多 1.5')
  print('其间最长的任务', task(result.longestTask), '至多 50 ms')
}

/** From the right PIN to the home page with 5,000 records in this month, beside the derivation of its key alone. */
async function unlocking() {
  const address = await startServer()
  const { page, call } = await openDevice(address)
  await call('fillThisMonth', 5000)
  await call('lockWith', PIN)
  await page.goto(address)
  await page.getByLabel('本机解锁 PIN').fill(PIN)
  await page.keyboard.press('Enter')
  await page.getByRole('listitem').first().waitFor()
  await page.waitForTimeout(1000)

  const times = { ours: [], bare: [] }
  for (let round = 0; round < 15; round++) {
    // Whoever types a PIN takes their time: what a lock and an unlock bring with them is over by then.
    await page.waitForTimeout(500)
    times.bare.push(await page.evaluate(deriveKey, PIN))
    await page.evaluate(() => window.dispatchEvent(new Event('lock-app-now')))
    await page.getByLabel('本机解锁 PIN').fill(PIN)
    await page.waitForTimeout(500)
    times.ours.push(await page.evaluate(unlock))
  }
  print(
    '输入正确的 PIN 后回到账本',
    ratio({ ours: median(times.ours), bare: median(times.bare) }),
    '至多 1.2',
  )
}

/** Runs in the page, and gives the milliseconds. */
async function deriveKey(pin) {
  const began = performance.now()
  const secret = new TextEncoder().encode(pin)
  const key = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits'])
  const way = { name: 'PBKDF2', hash: 'SHA-256', salt: new Uint8Array(16), iterations: 600_000 }
  await crypto.subtle.deriveBits(way, key, 256)
  return performance.now() - began
}

/** Runs in the page, and gives the milliseconds until the ledger is painted again. */
async function unlock() {
  const field = document.querySelector('[data-lock-overlay] input')
  const began = performance.now()
  field.form.requestSubmit()
  while (field.isConnected) await new Promise(requestAnimationFrame)
  await new Promise((painted) => setTimeout(painted))
  return performance.now() - began
}

/** The home page itself, with 5,000 records in this month, beside a page that is nothing but long. */
async function scrolling() {
  const address = await startServer()
  const { page, call } = await openDevice(address)
  await call('fillThisMonth', 5000)
  await page.setContent('<ul style="height: 800px; overflow-y: auto"><li style="height: 400000px">')
  const bare = await page.evaluate(scrollSteadily)
  await page.goto(address)
  await page.getByRole('listitem').first().waitFor()
  await page.waitForTimeout(1000)
  const home = await page.evaluate(scrollSteadily)
  const result = `最长一帧 ${Math.max(...home).toFixed(0)} ms，超过 32 ms 的 ${slow(home)} 帧`
  print('滚动 5,000 笔的一个月', `${result}，空白页 ${slow(bare)} 帧`, '0 帧')
}

/** Runs in the page, and gives the length of each frame. */
async function scrollSteadily() {
  let scroller = document.querySelector('[role=list], ul')
  while (getComputedStyle(scroller).overflowY !== 'auto') scroller = scroller.parentElement
  const frames = []
  let last = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < 600; frame++) {
    scroller.scrollTop += 60
    const now = await new Promise(requestAnimationFrame)
    frames.push(now - last)
    last = now
  }
  return frames
}

/** What the home page does for one more record until the server has it, too. */
async function drawing() {
  await build({
    base: '/bench/home/',
    logLevel: 'warn',
    define: { __VUE_PROD_DEVTOOLS__: 'true' },
    build: { outDir: 'dist/bench/home' },
  })
  const address = await startServer()
  const { page, call } = await openDevice(address)
  await call('recordToday', 200)
  await page.addInitScript(countDraws)
  await page.goto(`${address}/bench/home/index.html`)
  await page.getByTitle('记一笔').click()
  await page.getByRole('group', { name: '分类' }).getByRole('button').first().click()
  await page.getByRole('button', { name: '8', exact: true }).click()
  const becomesQuiet = async () => {
    await page.getByText('已同步').waitFor()
    await page.waitForTimeout(5000)
  }
  await becomesQuiet()

  let questions = 0
  page.on('request', (request) => (questions += request.url().includes('/api/preferences') ? 1 : 0))
  await page.evaluate(() => Object.assign(draws, { lists: 0, needless: 0 }))
  const isSent = page.waitForResponse(/batch-push/)
  await page.getByRole('button', { name: '完成', exact: true }).click()
  await isSent
  await becomesQuiet()
  const { lists, needless } = await page.evaluate(() => draws)
  print('多一笔后重画账单列表', `${lists} 次`, '至多 5')
  print('其间更新没有变化的行', `${needless} 行`, '0')
  print('其间向服务器询问皮肤', `${questions} 次`, '至多 1')
}

/** The half is measured before and after the whole, so that both meet the same noise. */
async function syncing() {
  const [before, whole, after] = [await sync(10_000), await sync(20_000), await sync(10_000)]
  const growth = (way) => `${((2 * whole[way].ms) / (before[way].ms + after[way].ms)).toFixed(2)} 倍`
  const speed = (way) => `每秒 ${Math.round(20_000 / (whole[way].ms / 1000)).toLocaleString()} 笔`
  print('上传两万笔', `${speed('push')}，用时是一万笔的 ${growth('push')}`, '至多 2.2')
  print('其间最长的任务', task(whole.push.longestTask), '至多 50 ms')
  print('只写入同样的记录', `${speed('bare')}，用时是一万笔的 ${growth('bare')}`, '平台本身')
  print('下载两万笔', `${speed('fetch')}，用时是一万笔的 ${growth('fetch')}`, '至多 2.2')
  print('其间最长的任务', task(whole.fetch.longestTask), '至多 50 ms')
}

/** From one device to an empty server, and on to another device. */
async function sync(count) {
  const address = await startServer()
  const bare = { ms: await (await openDevice(address)).call('writeLikePushes', count) }
  const one = await openDevice(address)
  const push = await one.call('pushRecords', count)
  const other = await openDevice(address)
  const fetch = await other.call('fetchRecords', one.phone, count)
  await clearStage()
  return { bare, push, fetch }
}

async function figures() {
  const { call } = await openDevice(await startServer())
  const small = await call('addToBook', 1000, 100)
  const large = await call('addToBook', 100_000, 100)
  const { month, totals, longestTaskOfFirstSearch, letter } = await call('readFigures', 100_000, 100)
  print('十万笔中的一个月', ratio(month), '至多 2')
  print('多一笔后各月的合计', ratio(totals), '至多 2')
  print('多一笔后的余额和预算', `${large.toFixed(2)} ms，一千笔时 ${small.toFixed(2)} ms`, '相同')
  print('第一次搜索最长的任务', task(longestTaskOfFirstSearch), '至多 50 ms')
  print('搜索每多一个字', ratio(letter), '至多 2')
}

async function badges() {
  const { call } = await openDevice(await startServer())
  const result = await call('judgeBadges', 100_000, 15)
  print('十万笔记录评定徽章', ratio(result), '至多 2')
  print('其间最长的任务', task(result.longestTask), '至多 50 ms')
}

/** A device that has taken in payments for years, in turn with one that never did. */
async function captures() {
  const address = await startServer()
  const devices = [await openDevice(address), await openDevice(address)]
  for (const { call } of devices) await call('fillTenYears', 1000)
  await devices[0].call('keepPayments', 5000)
  const compareDevices = async (name) => {
    const times = devices.map(() => [])
    for (let round = 0; round < 60; round++) {
      for (const [index, { call }] of devices.entries()) times[index].push(await call(name))
    }
    const [many, none] = times.map(median)
    return `${(many / none).toFixed(2)} 倍（${many.toFixed(2)} ms，没有动账时 ${none.toFixed(2)} ms）`
  }
  print('有五千笔动账的设备打开账本', await compareDevices('timeOpening'), '至多 1.1')
  print('在那里保存一笔', await compareDevices('timeSaving'), '至多 1.1')
}

/** On the server itself, with a book of its own. */
async function asking() {
  const { askAssistant } = await buildForServer()
  const { month, word } = await askAssistant(newFolder(), 100_000, 100)
  print('向助理问十万笔中的一个月', ratio(month), '至多 2')
  print('问其中的一个词', ratio(word), '至多 2')
}

/** How long somebody else waits at the worst for a small answer, while the server works on a book of 100,000 records. */
async function waiting() {
  const { keepTenYears } = await buildForServer()
  const folder = newFolder()
  const today = new Date().toISOString().slice(0, 10)
  const { bookId, owner, neighbour } = await keepTenYears(folder, 100_000, today, PIN)
  const address = await startServer(folder)

  async function ask(path, { headers, ...request } = {}, login = owner) {
    const reply = await fetch(address + path, {
      headers: { authorization: `Bearer ${login}`, ...headers },
      ...request,
    })
    await reply.arrayBuffer()
    if (!reply.ok) throw new Error(`${path}: ${reply.status}`)
  }
  const send = (path, body) =>
    ask(path, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  function importLines(count) {
    const lines = Array.from({ length: count }, (_, index) => `${today},支出,${count + index}`)
    const body = new FormData()
    body.set('file', new Blob([['日期,收支类型,金额', ...lines].join('\n')]), '账单.csv')
    return ask(`/api/import/csv-upload?${book}`, { method: 'POST', body })
  }

  /** As a phone does after an older backup has come back. */
  async function bringBack(count) {
    const records = Array.from({ length: count }, (_, index) => {
      const amount = { currency: 'CNY', amount: '12.50', amount_minor: 1250 }
      return {
        id: `held-${index}`,
        book_id: bookId,
        type: 'EXPENSE',
        ...amount,
        trans_date: today,
        version: 2,
      }
    })
    for (let start = 0; start < count; start += 1_000) {
      await send(`/api/sync/past/wanted?${book}`, { records: records.slice(start, start + 1_000) })
    }
    for (let start = 0; start < count; start += 200) {
      await send(`/api/sync/past/records?${book}`, { records: records.slice(start, start + 200) })
    }
  }

  const book = `book_id=${bookId}`
  const search = () => ask(`/api/transactions/search?${book}&keyword=火锅`)
  const works = {
    第一次搜索: search,
    导入一行: () => importLines(1),
    多一笔后搜索: search,
    导入五千行: () => importLines(5000),
    手机带回一万笔: () => bringBack(10_000),
    看所有年份的图表: () => ask(`/api/analytics?${book}&period=custom`),
    看资产走势: () => ask(`/api/assets/chart?${book}`),
    看洞察: () => ask(`/api/v1/insights?${book}`),
    问助理: () =>
      send(`/api/v1/ai/chat/stream?${book}`, { message_id: 'bench', content: '咖啡一共赚了多少' }),
    找周期账单: () => send(`/api/v1/subscriptions/ai-detect?${book}`, { book_id: bookId }),
    导出全部账单: () => ask(`/api/transactions/export/csv?${book}&start_date=2000-01-01&end_date=${today}`),
    清空账本: () => send(`/api/transactions/action/clear-all?${book}`, { password: PIN }),
  }
  for (const [name, work] of Object.entries(works)) {
    const wait = await longestWait(() => ask('/api/books', {}, neighbour), work)
    print(`在十万笔的账本里${name}时，别人最多等`, `${wait.toFixed(0)} ms`, '至多 100 ms')
  }
}

/** Asks again and again until the work is done. */
async function longestWait(ask, work) {
  const state = { isDone: false, longest: 0 }
  const done = work().finally(() => (state.isDone = true))
  while (!state.isDone) {
    const began = performance.now()
    await ask()
    state.longest = Math.max(state.longest, performance.now() - began)
  }
  await done
  return state.longest
}

/** What measures on the server itself runs here, without a page. */
async function buildForServer() {
  const outDir = join(root, 'dist/bench-server')
  await build({
    configFile: join(root, 'vite.server.config.ts'),
    logLevel: 'warn',
    build: { ssr: 'bench/server.ts', outDir },
  })
  return import(pathToFileURL(join(outDir, 'server.js')))
}

async function reconciling() {
  const { page, call } = await openDevice(await startServer())
  await call('fillTenYears', 100_000)
  // What filling leaves behind would otherwise be swept up in the middle of the work.
  await page.reload()
  const result = await call('matchStatement', 5000, 15)
  print('五千行账单与十万笔记录核对', ratio(result), '至多 2')
  print('其间最长的任务', task(result.longestTask), '至多 50 ms')
}

/** The file that carries the whole ledger. */
async function packing() {
  const { page, call } = await openDevice(await startServer())
  await call('fillTenYears', 100_000)
  // What filling leaves behind would otherwise be swept up in the middle of the work.
  await page.reload()
  const { writing, longestTask, reading } = await call('packLedger', 5)
  print('把十万笔记录写成恢复包', ratio(writing), '至多 2')
  print('其间最长的任务', task(longestTask), '至多 50 ms')
  print('打开这个恢复包', ratio(reading), '至多 2')
  const { naming, ...named } = await call('nameBook', 5)
  print('看出十万笔的账本有没有变化', ratio(naming), '至多 2')
  print('其间最长的任务', task(named.longestTask), '至多 50 ms')
}

/** Keeping books on top of that file. */
async function continuing() {
  const { page, call } = await openDevice(await startServer())
  await call('fillTenYears', 100_000)
  await page.reload()
  const steps = await call('continueOnPackage')
  const names = {
    opening: '在十万笔的恢复包上打开工作区',
    searching: '在其中搜索一个字',
    turning: '翻一页',
    saving: '记一笔',
  }
  for (const [step, what] of Object.entries(names)) {
    const { took, longest } = steps[step]
    print(`${what}（${took.toFixed(0)} ms），最长的任务`, task(longest), '至多 50 ms')
  }
}

function ratio({ ours, bare }) {
  return `${(ours / bare).toFixed(2)} 倍（${ours.toFixed(2)} ms，平台本身 ${bare.toFixed(2)} ms）`
}

function median(values) {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

function slow(frames) {
  return frames.filter((ms) => ms > 32).length
}

function task(ms) {
  return ms ? `${ms.toFixed(0)} ms` : '低于 50 ms'
}

function print(what, result, aim) {
  console.log(`${what}：${result}（${aim}）`)
}
