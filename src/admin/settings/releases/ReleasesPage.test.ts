/*
 * Drives the releases page through its buttons, fields and dialogs while prepared answers stand
 * for the server. `open` sets the answers, mounts the page and keeps the requests in `sent`; the
 * tests then read rows, dialog messages and those requests. Each test begins with an emptied
 * device, a signed-in user and a privilege token, and the page is unmounted after it.
 */
import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { setAdminPrivilegeToken } from '@/link/login/privileges'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  type SentRequest,
} from '@/link/test-household'
import type { AppVersionRecord } from '@/protocol/releases'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import ConsoleFooter from '../../frame/ConsoleFooter.vue'
import { mountInConsole } from '../../test-console'
import ReleasesPage from './ReleasesPage.vue'

// Here nobody hears how far a file has come.
vi.mock(import('@/link/requests/upload'), () => ({
  // Uploads go through `fetch` like the rest, so they turn up in `sent` as well.
  upload: (address, request) => fetch(address, request),
}))

const ROOT = '/api/admin/versions'

const release = (version_code: number, fields: Partial<AppVersionRecord> = {}): AppVersionRecord => ({
  id: version_code,
  version_code,
  version_name: `v2.0.${version_code}`,
  platform: 'android',
  file_size: '',
  title: `title ${version_code}`,
  download_url: '/download/hehe.apk',
  backup_download_url: '',
  release_notes: '',
  is_force: 0,
  is_published: 1,
  created_at: '',
  release_date: '2027-01-09',
  ...fields,
})

/**
 * Codes run from 125 down to 101, which makes pages of 10, 10 and 5 rows.
 */
const RELEASES = Array.from({ length: 25 }, (_, index) => release(125 - index))

let page: VueWrapper
let sent: SentRequest[]

/**
 * The answers come before the mount, so that whatever the page asks for while it mounts finds
 * them.
 */
function open(answers: Parameters<typeof answerRequests>[0]) {
  sent = answerRequests(answers)
  page = mountInConsole(ReleasesPage)
}

beforeEach(async () => {
  emptyDevice()
  await signInHere({ userId: 'lin' })
  setAdminPrivilegeToken('right')
})

afterEach(() => page.unmount())

const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
const rows = () => page.findAll('tbody tr').map((row) => row.find('b').text())
/**
 * Takes the first label that contains the text and goes on to its input, so the text must fit no
 * earlier label.
 */
const field = (label: string) =>
  [...document.querySelectorAll('label')].find((one) => one.textContent.includes(label))!
    .control as HTMLInputElement

async function press(name: string) {
  const button = [...document.querySelectorAll('button')].find(
    ({ textContent, title }) => textContent.includes(name) || title === name,
  )!
  button.click()
  await page.vm.$nextTick()
}

/**
 * A value set by script fires no event, so the form would not hear of it without the one sent
 * here.
 */
async function type(label: string, text: string) {
  field(label).value = text
  field(label).dispatchEvent(new Event('input'))
  await page.vm.$nextTick()
}

async function choose(index: number, file: File) {
  const input = document.querySelectorAll<HTMLInputElement>('[role=dialog] input[type=file]')[index]!
  // `files` takes no plain array, so the property is covered on the element itself. It stays
  // configurable because the same input is given another file later.
  Object.defineProperty(input, 'files', { value: [file], configurable: true })
  input.dispatchEvent(new Event('change'))
  await page.vm.$nextTick()
}

test('whatever is looked for begins with its first page', async () => {
  open({ [`GET ${ROOT}`]: RELEASES })
  await shows('共 25 / 25 个版本')
  await press('下一页')
  await press('下一页')
  expect(rows()).toHaveLength(5)
  // Case does not matter, so 120 to 125 match. Six rows make a single page, and it is shown
  // although the third was open.
  await page.find('input[aria-label=搜索]').setValue('V2.0.12')
  expect(rows()).toEqual(['v2.0.125', 'v2.0.124', 'v2.0.123', 'v2.0.122', 'v2.0.121', 'v2.0.120'])
})

test('a link leads to the web alone', async () => {
  const urls = ['/download/hehe.apk', 'https://files.example/hehe.apk', 'javascript:alert(1)', '']
  open({ [`GET ${ROOT}`]: urls.map((download_url, index) => release(index + 1, { download_url })) })
  await shows('共 4 / 4 个版本')
  const links = page.findAll('a').map((link) => link.attributes('href'))
  // A path gets the origin of the page and a full web address stays as it is. The script address
  // and the empty text leave the link without an `href`.
  expect(links).toEqual([`${location.origin}${urls[0]}`, urls[1], undefined, undefined])
})

test('a package takes evidence of its own, and stays after a refusal', async () => {
  open({ [`GET ${ROOT}`]: [release(351)], [`POST ${ROOT}/upload-apk`]: refusal(422, { detail: '磁盘已满' }) })
  await shows('共 1 / 1 个版本')
  await press('发布微信小程序')
  await press('已有 APK 安装包上传')
  // Input 1 takes the evidence and input 0 the APK. The evidence is chosen first here, and the
  // upload is still refused for want of it: choosing a package drops evidence that was chosen
  // before.
  await choose(1, new File(['{}'], 'old.json'))
  await choose(0, new File(['apk'], 'hehe.apk'))
  await press('上传并一键上架发布')
  expect(globalDialog.message).toBe('请选择同一 APK 的升级安装验证 JSON（不超过 1 MiB）')
  // One byte more than 1 MiB is refused. The file chosen next is padded to exactly 1 MiB and
  // passes, so the check gets as far as the empty version code.
  await choose(1, new File([' '.repeat(2 ** 20 + 1)], 'large.json'))
  await press('上传并一键上架发布')
  expect(globalDialog.message).toBe('请选择同一 APK 的升级安装验证 JSON（不超过 1 MiB）')
  await choose(1, new File(['{"a": 1}'.padEnd(2 ** 20)], 'new.json'))
  await type('Build 整数版本代号', '')
  await press('上传并一键上架发布')
  expect(globalDialog.message).toBe('请完整填写版本名与版本号')
  // All three tries were turned down by the form itself, before any request.
  expect(sent.filter(({ method }) => method === 'POST')).toEqual([])

  await type('Build 整数版本代号', '400')
  await type('版本更新标题', '')
  await type('更新日志与演进说明', '')
  await press('上传并一键上架发布')
  await vi.waitFor(() => expect(globalDialog.message).toBe('磁盘已满'))
  // The newest release is 351 with the name v2.0.351, so v2.0.352 was proposed, and the name stays
  // when the code is typed over with 400. The emptied title and notes are sent as their fallback
  // texts.
  const { file, installation_evidence, ...texts } = Object.fromEntries(sent.at(-1)!.body)
  expect([file.name, installation_evidence.trim()]).toEqual(['hehe.apk', '{"a": 1}'])
  expect(texts).toEqual({
    platform: 'mp-weixin',
    version_name: 'v2.0.352',
    version_code: '400',
    title: 'v2.0.352 更新',
    release_notes: '日常优化与更新',
    is_force: '0',
  })
  // The dialog stays open with the chosen file after the refusal, so another try needs no new
  // choice.
  expect(document.querySelector('[role=dialog]')!.textContent).toContain('hehe.apk')
})

test('an upload can be stopped, and publishes nothing then', async () => {
  // This reply never comes, which keeps the upload on its way until it is stopped.
  const reply = later<object>()
  open({ [`GET ${ROOT}`]: [release(351)], [`POST ${ROOT}/upload-apk`]: () => reply.promise })
  await shows('共 1 / 1 个版本')
  await press('一键全自动全网发版')
  await press('已有 APK 安装包上传')
  await choose(0, new File(['apk'], 'hehe.apk'))
  await choose(1, new File(['{}'], 'new.json'))
  await press('上传并一键上架发布')
  await shows('正在上传部署中')
  // The evidence is read before the request goes out, so the test waits for the POST and stops a
  // request that is really there.
  await vi.waitFor(() => expect(sent.at(-1)!.method).toBe('POST'))
  await press('取消')
  expect(globalDialog.title).toBe('停止上传')
  confirmDialog()
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  // A closed dialog alone would prove little: the request must have been told to end, too.
  expect(sent.at(-1)!.signal!.aborted).toBe(true)
})

test('an old release is saved as it is but for what was changed', async () => {
  const old = release(351, { is_published: 0, is_force: 1, platform: 'web' })
  open({ [`GET ${ROOT}`]: [old], [`PUT ${ROOT}/351`]: old })
  await shows('共 1 / 1 个版本')
  await press('编辑版本信息')
  await type('展示版本名', '')
  await press('保存版本信息')
  expect(globalDialog.message).toBe('请完整填写版本号、版本名与下载链接')
  await type('展示版本名', 'v3')
  await type('更新标题', '')
  await press('保存版本信息')
  await vi.waitFor(() => expect(globalDialog.message).toBe('版本修改保存成功！'))
  // These three are not part of the form. All other fields must come back unchanged, with the
  // flags as 0 and 1 again, though the form holds them as booleans.
  const { id, created_at, release_date, ...fields } = old
  expect([id, created_at, release_date]).toEqual([351, '', '2027-01-09'])
  const { body } = sent.find(({ method }) => method === 'PUT')!
  expect(body).toEqual({ ...fields, version_name: 'v3', title: 'v3 版本更新' })
})

test('the list knows the newest release better than a check that was asked before', async () => {
  const check = later<object>()
  sent = answerRequests({
    [`GET ${ROOT}`]: [release(400, { version_name: 'V2.1.0' }), release(500, { is_published: 0 })],
    'GET /api/system/version/check': () => check.promise,
  })
  page = mountInConsole(() => [h(ConsoleFooter), h(ReleasesPage)])
  expect(page.find('footer').text()).toContain('页面 v2.0.136')
  // 500 is a draft and does not count, so 400 is the newest that is offered.
  await vi.waitFor(() => expect(page.find('footer').text()).toContain('v2.1.0Build 400'))
  check.settle({ has_update: true, latest_version: release(390) })
  // Gives the late answer time to do its work. Waiting for the text instead would succeed at once
  // and prove nothing.
  await new Promise((resolve) => setTimeout(resolve))
  expect(page.find('footer').text()).toContain('v2.1.0Build 400')
})
