/*
 * Covers the invoice titles from the text for a seller to the dialog with its list, its copying
 * and its editor. Each test sets the server's answers, mounts the dialog and waits for text, toast
 * or message box to appear. Several of them let a request fail after an earlier success, to see
 * that the page claims no more than it knows.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, refusal, signInHere, until } from '@/link/test-household'
import type { InvoiceTitle } from '@/protocol/invoices'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { clearToast, toast } from '@/ui/dialogs/toast'
import InvoiceModal from './InvoiceModal.vue'
import { invoicingText } from './invoice-texts'

const LIST = 'GET /api/invoices'
const TITLE: InvoiceTitle = {
  id: 'seeds',
  title_type: 'COMPANY',
  name: '禾苗科技有限公司',
  tax_no: '91110108MA01ABCD2X',
  address_phone: '',
  bank_account: '招商银行 1109',
  is_default: 1,
}

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  globalDialog.visible = false
})

// Pages are attached to the document body, so each has to be removed before the next test searches
// or clicks.
enableAutoUnmount(afterEach)
afterEach(() => vi.unstubAllGlobals())

const openTitles = () => mount(InvoiceModal, { attachTo: document.body })

test('a seller gets one line for each thing that there is to say', () => {
  expect(invoicingText(TITLE)).toBe(
    '【发票抬头】禾苗科技有限公司\n【税号】91110108MA01ABCD2X\n【开户银行及账号】招商银行 1109',
  )
  // Empty fields leave no blank line behind: with only a name, the text is a single line.
  expect(invoicingText({ ...TITLE, tax_no: '', bank_account: '' })).toBe('【发票抬头】禾苗科技有限公司')
})

test('a list that could not be read does not look empty', async () => {
  answerRequests({ [LIST]: refusal(503) })
  const page = openTitles()
  await until(() => page.text().includes('还没有读到'))
  expect(page.text()).not.toContain('暂无发票抬头信息')
})

test('what was deleted is not shown any more, even if the list can not be read again', async () => {
  answerRequests({ [LIST]: [TITLE] })
  const page = openTitles()
  await until(() => page.text().includes(TITLE.name))
  // From here the deletion succeeds but reading the list fails, so the page can't learn the new
  // state and must drop the old one.
  answerRequests({ [LIST]: refusal(503), 'DELETE /api/invoices/seeds': {} })
  await page.get('[title=删除]').trigger('click')
  await until(() => globalDialog.visible)
  confirmDialog()
  await until(() => page.text().includes('还没有读到'))
  expect(page.text()).not.toContain(TITLE.name)
})

test('nothing is called copied before it is', async () => {
  answerRequests({ [LIST]: [TITLE] })
  const page = openTitles()
  await until(() => page.text().includes('复制税号'))
  const writeText = vi.fn(async () => {})
  vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText } })
  const copy = () => page.get('[title=点击复制税号]').trigger('click')
  await copy()
  await until(() => toast.message === '税号已成功复制至剪贴板！')
  expect(writeText).toHaveBeenCalledWith(TITLE.tax_no)
  // Keeps the expected warning about the refused clipboard out of the test output.
  vi.spyOn(console, 'warn').mockReturnValue()
  writeText.mockRejectedValue(new Error('denied'))
  // The toast of the successful copy would otherwise still be visible and spoil the check below.
  clearToast()
  await copy()
  await until(() => globalDialog.visible)
  expect([globalDialog.title, toast.visible]).toEqual(['没有复制', false])
})

test('the first title is the default, and what is typed stays until it is saved', async () => {
  const sent = answerRequests({ [LIST]: [], 'POST /api/invoices': refusal(503) })
  const page = openTitles()
  await until(() => page.text().includes('暂无发票抬头信息'))
  await page.get('footer button').trigger('click')
  const editor = page.get('form')
  // Nothing is typed yet, so the form asks for a name.
  await editor.trigger('submit')
  await until(() => globalDialog.visible)
  expect(globalDialog.message).toBe('请输入发票抬头名称')

  const [name, taxNumber] = editor.findAll('input')
  await name!.setValue(' 禾苗 ')
  await taxNumber!.setValue('9111x')
  globalDialog.visible = false
  await editor.trigger('submit')
  await until(() => globalDialog.visible)
  expect(globalDialog.title).toBe('错误')
  // The field keeps the spaces as typed, while the request below carries the trimmed name.
  expect(name!.element.value).toBe(' 禾苗 ')
  // The list was empty, which makes this first title the default.
  expect(sent.at(-1)!.body).toMatchObject({ name: '禾苗', tax_no: '9111x', is_default: 1 })
})
