import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { formatLocalDate } from '@/ledger/calendar'
import { addDays } from '@/ledger/dates'
import type { HoldingFields, PortfolioHolding } from '@/protocol/vault'
import { openDatabase } from '../database/database'
import { openConsole } from '../testing/console'
import { startFakeService } from '../testing/fake-service'
import { startHousehold } from '../testing/household'

vi.spyOn(process.stdout, 'write').mockReturnValue(true)

const household = await startHousehold()
const source = await startFakeService()
const backup = await startFakeService()
afterAll(() => {
  source.stop()
  backup.stop()
})

const operator = await openConsole(household)
await operator.unlock()
const crawler = '/api/admin/crawler'
const change = (body: object, key = 'gold_spot') =>
  household.call(
    'PUT',
    `${crawler}/configs/${key}`,
    { job_name: '黄金', interval_minutes: 30, ...body },
    operator.headers,
  )
const run = async (key = 'gold_spot') => (await operator.post(`${crawler}/trigger/${key}`)).body.message
const lastRun = async () => (await operator.get(`${crawler}/logs?page=1`)).body.items[0]

const person = await household.register()
const { vault_token } = (await person.post('/api/v1/portfolio/vault/set-pin', { pin: '1234' })).body
const open = { 'x-vault-token': vault_token }
const at = (path: string) => `/api/v1/portfolio/${path}`
const inBook = (path: string) => `${at(path)}?book_id=${person.bookId}`
const buy = async (fields: HoldingFields) => (await person.post(inBook('holdings'), fields, open)).body.id
const edit = async (id: string, fields: HoldingFields): Promise<PortfolioHolding> =>
  (await person.put(inBook(`holdings/${id}`), fields, open)).body
const look = async (id: string): Promise<PortfolioHolding> =>
  (await person.post(inBook('refresh'), undefined, open)).body.holdings.find(
    (holding: PortfolioHolding) => holding.id === id,
  )

const today = formatLocalDate()
const yesterday = addDays(today, -1)
const tells = (nav_value: unknown, quote_date: unknown = today, symbol = '518880') => [
  { symbol, nav_value, quote_date },
]

const gold = await buy({
  symbol: '518880',
  name: '黄金 ETF',
  asset_class: 'GOLD',
  holding_units: 100,
  cost_price: 7,
})
await buy({ symbol: '8198', name: '天天盈', asset_class: 'WEALTH', holding_units: 50, cost_price: 1 })
const sold = await buy({
  symbol: '005827',
  name: '精选',
  asset_class: 'FUND',
  holding_units: 5,
  cost_price: 1,
})
await person.post(inBook(`holdings/${sold}/redeem`), { redeem_units: 5 }, open)

beforeEach(() => change({ primary_source: source.url }))

test('a holding follows the quotes until its owner says otherwise, and again after that', async () => {
  expect(await look(gold)).toMatchObject({ market_value: 700, is_offline: true })

  source.behave(tells(7.9, yesterday))
  expect(await run()).toBe('「黄金」已更新 1 个标的')
  expect(source.requests.at(-1)).toEqual({ query: { symbols: '518880' } })
  expect(await look(gold)).toMatchObject({
    market_value: 790,
    total_pnl: 90,
    daily_pnl: 0,
    is_offline: false,
  })

  source.behave(tells('8.0123'))
  await run()
  const quoted = await look(gold)
  expect(quoted).toMatchObject({
    current_nav: 8.0123,
    market_value: 801.23,
    daily_pnl: 11.23,
    daily_pnl_rate: 1.42,
  })
  expect((await person.get(`${inBook('quote-preview')}&symbol=518880`, open)).body).toEqual({
    success: true,
    nav_value: 8.0123,
    change_rate: 1.42,
    quote_date: today,
  })

  const { current_nav, daily_pnl_rate } = quoted
  expect(await edit(gold, { name: '金', current_nav, daily_pnl_rate })).toMatchObject({ is_offline: false })
  expect(await edit(gold, { current_nav: 8.5 })).toMatchObject({ market_value: 850, is_offline: true })
  await run()
  expect(await look(gold)).toMatchObject({ market_value: 850 })
  source.behave(tells(8.1))
  await run()
  expect(await look(gold)).toMatchObject({ market_value: 810, is_offline: false })

  const { body } = await person.post(inBook(`holdings/${gold}/topup`), { amount: 81 }, open)
  expect(body.holding).toMatchObject({ holding_units: 110, market_value: 891 })
})

const BAD_FORM = '的答复不是约定的格式'
const NO_VALUE = '没有给出有效的净值'

test.each<[string, Parameters<typeof source.behave>[0], string]>([
  ['refuses', 503, '答复 HTTP 503'],
  ['sends the server elsewhere', 302, '答复 HTTP 302'],
  ['breaks off', 'breaks off', '连不上，或中途断开'],
  ['babbles', 'babbles', '连不上，或中途断开'],
  ['answers with a page', 200, BAD_FORM],
  ['answers something else', { quotes: [] }, BAD_FORM],
  ['knows no value', tells(null), NO_VALUE],
  ['tells a negative one', tells(-1), NO_VALUE],
  ['tells a huge one', tells(1e300), NO_VALUE],
  ['tells one of a day that does not exist', tells(1, '2026-02-30'), NO_VALUE],
  ['tells one of tomorrow', tells(1, addDays(today, 1)), NO_VALUE],
])('a source that %s changes nothing, and the log says why', async (_, manner, reason) => {
  const before = await look(gold)
  source.behave(manner)
  expect(await run()).toBe(`「黄金」抓取失败：数据源${reason}`)
  expect(await lastRun()).toMatchObject({
    status: 'FAILED',
    error_message: `数据源${reason}`,
    items_count: 0,
  })
  expect(await look(gold)).toEqual(before)
})

test('a slow source is given up, and the second one takes over', async () => {
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  const patience = vi.spyOn(AbortSignal, 'timeout').mockImplementationOnce(() => timeout(50))
  source.behave('stalls')
  backup.behave([...tells(8.2), ...tells(1, today, 'of others')])
  await change({ primary_source: source.url, backup_source: backup.url })
  expect(await run()).toBe('「黄金」已更新 1 个标的')
  expect(patience).toHaveBeenCalledWith(5_000)
  expect(await lastRun()).toMatchObject({
    status: 'SUCCESS',
    source_name: new URL(backup.url).host,
    summary: '已改由备用数据源完成快照刷新：518880',
    error_message: '主数据源 5 秒内没有回答',
  })
})

test.each([
  [undefined, '数据源没有填写地址'],
  ['雅虎财经', '数据源不是以 http:// 或 https:// 开头、不带用户名和密码的地址'],
  ['http://lin:secret@example.com', '数据源不是以 http:// 或 https:// 开头、不带用户名和密码的地址'],
])('the source "%s" fails, and the log says what is missing', async (primary_source, error_message) => {
  await change({ primary_source })
  await run()
  expect(await lastRun()).toMatchObject({ status: 'FAILED', source_name: null, error_message })
})

test('what the family holds, and the key of a source, are told only after the unlock', async () => {
  await change({ primary_source: `${source.url}?key=noodles` })
  source.behave(tells(8.3))
  await run()
  const { 'x-admin-privilege-token': _, ...locked } = operator.headers
  const find = async (headers: Record<string, string>) =>
    (await household.call('GET', `${crawler}/logs?keyword=518880&status=SUCCESS`, undefined, headers)).body
  expect((await find(operator.headers)).items[0].summary).toBe('正常完成快照刷新：518880')
  expect(await find(locked)).toMatchObject({ is_masked: true, total: 0 })
  const { body } = await household.call('GET', `${crawler}/logs`, undefined, locked)
  expect(JSON.stringify(body)).not.toContain('518880')

  const sourceFor = async (headers: Record<string, string>) =>
    (await household.call('GET', `${crawler}/dashboard`, undefined, headers)).body.configs[0].primary_source
  expect(await sourceFor(operator.headers)).toBe(`${source.url}?key=noodles`)
  expect(await sourceFor(locked)).toBe(`${new URL(source.url).origin}/····`)
})

test.each([
  [{ cron_expr: '61 * * * *' }, 'Cron 表达式无效'],
  [{ interval_minutes: 0 }, '抓取间隔可填'],
  [{ interval_minutes: 1441 }, '抓取间隔可填'],
  [{ interval_minutes: '' }, '抓取间隔可填'],
  [{ job_name: ' ' }, '请填写任务名称'],
])('a job cannot have %j', async (settings, detail) => {
  expect(await change(settings)).toMatchObject({
    status: 422,
    body: { detail: expect.stringContaining(detail) },
  })
})

test('jobs are made, paused and deleted, but not those that came with the server', async () => {
  const make = async (job_key: string) => {
    const job = { job_key, job_name: '美股', interval_minutes: 5, cron_expr: '* * * * *', is_enabled: true }
    return (await operator.post(`${crawler}/configs`, job)).status
  }
  expect([await make('all'), await make('..'), await make('us'), await make('us')]).toEqual([
    422, 422, 200, 409,
  ])
  const jobs = async () => (await operator.get(`${crawler}/dashboard`)).body.configs
  expect((await jobs()).at(-1)).toMatchObject({ job_key: 'us', is_active: true, cron_expr: '* * * * *' })
  await change({}, 'us')
  expect((await jobs()).at(-1).cron_expr).toBeNull()
  expect((await operator.post(`${crawler}/configs/us/toggle`)).body).toEqual({ is_active: false })
  const remove = (key: string) =>
    household.call('DELETE', `${crawler}/configs/${key}`, undefined, operator.headers)
  expect([(await remove('us')).status, (await remove('us')).status]).toEqual([200, 404])
  expect((await remove('fund_nav')).status).toBe(403)
  expect(await run('all')).toBe('1 个任务抓取成功，2 个失败，原因见日志')
})

test('the log forgets the oldest runs, but not the last one of a job', async () => {
  await run('all')
  const database = openDatabase(household.dataFolder)
  database.run(`INSERT INTO quote_runs SELECT id + 20000, 'others', source_name, status, symbols, duration_ms, started_at,
    summary, error_message FROM quote_runs ORDER BY id DESC LIMIT 1`)
  database.close()
  await run()
  const { items } = (await operator.get(`${crawler}/logs`)).body
  const jobs = items.map(({ job_key }: { job_key: string }) => job_key)
  expect(jobs.sort()).toEqual(['etf_quote', 'fund_nav', 'gold_spot', 'others'])
})
