import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '@/link/test-household'
import { setActiveBook } from '@/storage/active-book'
import { enqueueMutation } from '@/storage/outbox'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { saveFile } from '@/ui/save-file'
import ExportDataModal from './ExportDataModal.vue'

vi.mock('@/link/sync/sync-engine', () => ({ syncNow: vi.fn(async () => false) }))
vi.mock('@/ui/save-file', () => ({ saveFile: vi.fn(async () => true) }))

const EXPORT = 'GET /api/transactions/export/csv'
const statement = (csv: string, headers = {}) => new Response(csv, { headers })

/** While this one arrives, the person turns to another book. */
const switching = Object.assign(statement(''), {
  clone: () =>
    Object.assign(statement(''), {
      async text() {
        setActiveBook('book-2')
        return '日期'
      },
    }),
})

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  globalDialog.visible = false
  vi.mocked(saveFile).mockClear()
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 31, 12) })
})

async function exportNow() {
  const page = mount(ExportDataModal)
  await page.get('.primary-button').trigger('click')
  await page.get('.primary-button').trigger('click')
  await until(() => globalDialog.visible)
  return globalDialog.message
}

test('the last thirty days go into one file that spreadsheets read', async () => {
  const sent = answerRequests({
    [EXPORT]: statement('\uFEFF日期\r\n2026-05-01\r\n', { 'X-Export-Count': '1' }),
  })
  expect(await exportNow()).toContain('【禾禾记账_账单明细_20260501_20260531.csv】（共 1 笔记录）')
  expect(sent.map(({ query }) => query)).toEqual([
    { start_date: '2026-05-01', end_date: '2026-05-31', book_id: 'book-1' },
  ])
  const [[, file]] = vi.mocked(saveFile).mock.calls as [[string, Blob]]
  expect([...new Uint8Array(await file.arrayBuffer()).slice(0, 4)]).toEqual([0xef, 0xbb, 0xbf, 0xe6])
})

test.each([
  ['选定时间范围内暂无账单数据，无需导出', statement(' \n')],
  ['登录状态已失效，请重新登录后再试', refusal(401)],
  ['请选择真实的日历日期', refusal(422, { detail: '请选择真实的日历日期' })],
  ['导出失败 (HTTP 500)', refusal(500)],
  ['账号或账本已切换，已取消旧账本导出', switching],
])('no file is saved when it reads %s', async (message, answer) => {
  answerRequests({ [EXPORT]: answer })
  expect(await exportNow()).toBe(message)
  expect(saveFile).not.toHaveBeenCalled()
})

test('no file is saved while it would lack records of this device', async () => {
  await enqueueMutation('CREATE', { id: 'noodles', type: 'EXPENSE', amount: '12', trans_date: '2026-05-01' })
  answerRequests({ [EXPORT]: statement('日期') })
  expect(await exportNow()).toContain('本机还有账目没有同步')
  expect(saveFile).not.toHaveBeenCalled()
})
