/*
 * Tests the quotes page as an operator meets it: switching a job, running it, creating and
 * changing one, and being locked out. `open` mounts the page on prepared answers and keeps the
 * requests in `sent`; the helpers then press buttons on the page and fill in the dialog. What
 * counts is which changes were sent and which message is shown. The global dialog is shared by the
 * tests, so each one that raises a message confirms it before it ends.
 */
import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  type SentRequest,
} from '@/link/test-household'
import type { CrawlerJobConfig } from '@/protocol/console/quotes'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { mountInConsole } from '../../test-console'
import QuotesPage from './QuotesPage.vue'

const CRAWLER = '/api/admin/crawler'
const GOLD: CrawlerJobConfig = {
  job_key: 'gold_spot',
  job_name: '黄金',
  interval_minutes: 45,
  cron_expr: '*/15 * * * *',
  primary_source: 'http://quotes.example',
  backup_source: null,
  is_active: true,
  is_preset: 1,
  last_status: null,
  last_run_at: null,
  last_duration_ms: null,
}
/**
 * Keyed by method and path. Tests spread these reads and add the one change they are about.
 */
const READS = {
  [`GET ${CRAWLER}/dashboard`]: {
    is_masked: false,
    configs: [GOLD],
    stats: { active_jobs: 1, today_runs: 0, total_snapshots: 0 },
  },
  [`GET ${CRAWLER}/logs`]: { is_masked: false, items: [], total: 0, page: 1 },
}

let page: VueWrapper
let sent: SentRequest[]
/**
 * A function, because `sent` is filled while a test runs and replaced with each `open`.
 */
const changes = () => sent.filter(({ method }) => method !== 'GET')

async function open(answers: Parameters<typeof answerRequests>[0]) {
  sent = answerRequests(answers)
  page = mountInConsole(QuotesPage)
  // Waits until the first read is over, so that the buttons of the jobs are there to press.
  await vi.waitFor(() => expect(page.text()).not.toContain('加载中'))
}

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  setAdminPrivilegeToken('clear')
})

afterEach(() => {
  page.unmount()
  // Takes the privilege away again, so it does not reach into the next test.
  setAdminPrivilegeToken()
})

/**
 * Takes the first button that contains the text or has exactly this title. If there is none, the
 * test fails here.
 */
const press = (name: string) =>
  page
    .findAll('button')
    .find((one) => one.text().includes(name) || one.attributes('title') === name)!
    .trigger('click')
/**
 * The dialog is looked up in the whole document, not under the mounted page.
 */
const dialogField = (label: string) =>
  [...document.querySelectorAll('[role=dialog] label')]
    .find((one) => one.textContent!.includes(label))!
    .querySelector('input')!

function type(label: string, text: string) {
  dialogField(label).value = text
  // Setting the value alone tells Vue nothing; it is the input event that carries the text into
  // the form.
  dialogField(label).dispatchEvent(new Event('input'))
}

async function confirm() {
  // A dispatched submit skips the browser's own checks of the fields, so the page's own handling
  // is what gets tested.
  document.querySelector('[role=dialog] form')!.dispatchEvent(new Event('submit'))
  await flushPromises()
}

test('two quick clicks turn the switch once, and it stands as the server says', async () => {
  // The answer is held back until both clicks are made, so the second one meets a request still
  // under way.
  const reply = later<unknown>()
  await open({ ...READS, [`POST ${CRAWLER}/configs/gold_spot/toggle`]: () => reply.promise })
  await press('运行中')
  await press('运行中')
  reply.settle({ is_active: true })
  await vi.waitFor(() => expect(globalDialog.message).toBe('任务「黄金」已启动'))
  expect(changes()).toHaveLength(1)
  confirmDialog()
})

test('the switch stands as the server has it also where its answer was lost', async () => {
  const dashboard = `GET ${CRAWLER}/dashboard`
  await open(READS)
  // Replaced only after the page is open: it first shows the job as running, then the switch fails
  // with 502 while the reread says it is off.
  answerRequests({
    ...READS,
    [`POST ${CRAWLER}/configs/gold_spot/toggle`]: refusal(502),
    [dashboard]: { ...READS[dashboard], configs: [{ ...GOLD, is_active: false }] },
  })
  await press('运行中')
  await vi.waitFor(() => expect(page.text()).toContain('已暂停'))
  await vi.waitFor(() => expect(globalDialog.message).toContain('服务器没有回应'))
  confirmDialog()
})

test('a run that got no quotes is not told as a success', async () => {
  const message = '「黄金」抓取失败：数据源没有回答'
  await open({ ...READS, [`POST ${CRAWLER}/trigger/gold_spot`]: { message, has_failed: true } })
  await press('立即单次抓取')
  // The request itself succeeds; `has_failed` in its answer is what decides the title.
  await vi.waitFor(() => expect(globalDialog).toMatchObject({ message, title: '抓取未成功' }))
  confirmDialog()
})

test('a new job is sent without what was left empty, and takes the usual interval', async () => {
  await open({ ...READS, [`POST ${CRAWLER}/configs`]: { status: 'ok' } })
  await press('新建数据源')
  // Submitted with key and name still empty, so only the gap is told.
  await confirm()
  expect(globalDialog.message).toBe('请填写任务标识与任务名称')
  confirmDialog()
  type('任务唯一标识', ' us_stock ')
  type('任务名称', '美股 ')
  // An emptied interval is expected to go out as 30, unlike in a change to an existing job.
  type('抓取间隔', '')
  type('Cron 表达式', ' ')
  await confirm()
  // Exactly one body, which also shows that the first, incomplete attempt sent nothing. Key and
  // name arrive without their spaces, and the blank cron expression is gone.
  expect(changes().map(({ body }) => body)).toEqual([
    { job_key: 'us_stock', job_name: '美股', interval_minutes: 30, is_enabled: true },
  ])
  confirmDialog()
})

test('a change keeps what the job has, and leaves it to the server to judge an empty interval', async () => {
  await open({ ...READS, [`PUT ${CRAWLER}/configs/gold_spot`]: refusal(422, '抓取间隔可填 1–1440 分钟') })
  await press('修改/配置数据源参数')
  expect(dialogField('抓取间隔').value).toBe('45')
  type('抓取间隔', '')
  await confirm()
  // The interval goes out as an empty text and is not replaced by 30. The backup source, null in
  // the job, is left out.
  expect(changes()[0]!.body).toEqual({
    job_name: '黄金',
    interval_minutes: '',
    cron_expr: '*/15 * * * *',
    primary_source: 'http://quotes.example',
  })
  expect(globalDialog.message).toBe('抓取间隔可填 1–1440 分钟')
  confirmDialog()
  // After a refusal the dialog is still open and holds what was entered.
  expect(dialogField('任务名称').value).toBe('黄金')
})

test('whoever is locked is asked to unlock before they can say where quotes come from', async () => {
  // Undoes the privilege set before each test, and must come before the page is opened.
  setAdminPrivilegeToken()
  await open(READS)
  await press('新建数据源')
  expect(document.querySelector('[role=dialog]')).toBeNull()
})
