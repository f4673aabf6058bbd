import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyDevice, later, signInHere } from '@/link/test-household'
import { open as layers, show } from '@/shell/navigation'
import { mountLayer } from '@/shell/test-layer'
import { setActiveBook } from '@/storage/active-book'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { draftOf, openPhone, serveArea, type Area } from './test-area'

let area: Area
let screen: Awaited<ReturnType<typeof mountLayer>>

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  area = serveArea()
})
afterEach(() => screen.unmount())

async function open() {
  show('encryptedDrafts')
  screen = await mountLayer('encryptedDrafts')
}

const page = () => document.body.textContent
const see = (text: string) => vi.waitFor(() => expect(page()).toContain(text), { timeout: 5_000 })
const button = (name: string) =>
  [...document.querySelectorAll('button')]
    .filter((one) => [one.textContent.trim(), one.getAttribute('aria-label')].includes(name))
    .at(-1)!
const press = async (name: string) => {
  await vi.waitFor(() => expect(button(name)?.disabled).toBe(false))
  button(name).click()
}

const nameOf = (field: Element) => field.getAttribute('aria-label') ?? field.closest('label')?.textContent

async function type(label: string, text: string) {
  const field = await vi.waitFor(() => {
    const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
    const found = fields.find((one) => nameOf(one)?.includes(label))
    expect(found).toBeTruthy()
    return found!
  })
  field.value = text
  field.dispatchEvent(new Event('input'))
}

test('a draft is written while the server is silent, and what is wrong stays in its field', async () => {
  await open()
  await press('确认启用（默认仅本机）')
  await see('本机已获核验，可离线保存密文草稿')

  const answers = later()
  area.twist.state = (state) => answers.promise.then(() => state)
  await press('联网刷新与接收')
  await press('保存共同开支草稿')
  await type('金额', '12.345')
  await type('备注', '年夜饭定金')
  await press('加密保存并发送草稿')
  await see('请填写大于零且最多两位小数的人民币金额')
  await press('关闭')
  await vi.waitFor(() => expect(page()).not.toContain('请填写大于零'))
  await press('保存共同开支草稿')
  await type('金额', '600.5')
  await press('加密保存并发送草稿')
  await see('¥600.50')
  await see('保存在本机，等待同步')
  answers.settle()
  await see('已同步 · 序号 1')
})

test('a draft is sent and a lost phone revoked also when the page is closed at once', async () => {
  const phone = await openPhone(area, 'phone-2')
  await open()
  await type('的完整指纹', phone.fingerprint)
  await press('确认启用（默认仅本机）')
  await see('密钥版本 1')

  /** Closes the page while the server is still silent. */
  async function leave(done: () => void) {
    layers.encryptedDrafts = false
    await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
    expect(done).toThrow()
    answers.settle()
    await vi.waitFor(done)
  }
  let answers = later()
  area.twist.state = (state) => answers.promise.then(() => state)
  await press('保存共同开支草稿')
  await type('金额', '600')
  await press('加密保存并发送草稿')
  await leave(() => expect(area.packets).toHaveLength(1))

  show('encryptedDrafts')
  await press('核验设备与轮换密钥')
  await see('已同步 · 序号 1')
  await vi.waitFor(() => expect(page()).not.toContain('正在处理'))
  answers = later()
  await press('撤销并暂停发送')
  await vi.waitFor(() => expect(globalDialog).toMatchObject({ visible: true, title: '撤销这台设备？' }))
  confirmDialog()
  // The page may be gone before any answer.
  await vi.waitFor(() => expect(area.holders).not.toContain('phone-2'))
  answers.settle()
})

test('only the whole fingerprint of a device gets it the key', async () => {
  const phone = await openPhone(area, 'phone-2')
  await open()
  await see(`本机加密设备（${phone.fingerprint.slice(0, 8)}）`)
  await type('的完整指纹', phone.fingerprint.slice(0, 60))
  await press('确认启用（默认仅本机）')
  await see('设备指纹不匹配，请通过当面或可信渠道核验完整指纹')
  await type('的完整指纹', ` ${phone.fingerprint.toUpperCase()}\n`)
  await press('确认启用（默认仅本机）')
  await see('密钥版本 1')
  expect(area.holders).toContain('phone-2')

  await phone.write(draftOf('高铁票'))
  await press('联网刷新与接收')
  await see('高铁票')
  setActiveBook('book-2')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
})
