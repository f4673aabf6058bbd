/*
 * Tests the way of a package into an encrypted file and back, and the refusals along it. One plain
 * text and its encrypted form are made once and shared, so a case that damages the envelope works
 * on a parsed copy.
 */
import { beforeAll, expect, test } from 'vitest'
import { decryptRecoveryPackage, encryptRecoveryPackage, isEncryptedRecovery } from './encryption'
import { packageText } from './test-package'

/**
 * The space in front belongs to the password. Without it 12 characters are left, still long
 * enough, so the trimmed password fails at the cipher and not at the length check.
 */
const PASSWORD = ' 稻花香里说丰年，听取蛙声'
const WRONG = '密码不正确或加密文件已损坏，未导入任何数据'
const CHANGED = '加密恢复包编码或长度无效'

let plain: string
let encrypted: string
beforeAll(async () => {
  plain = await packageText()
  encrypted = await (await encryptRecoveryPackage(new Blob([plain]), PASSWORD)).text()
})

test('a package opens with its password only, and no file is like another', async () => {
  expect([plain, encrypted, '日期,金额'].map(isEncryptedRecovery)).toEqual([false, true, false])
  expect(encrypted).not.toContain('大碗')
  expect((await decryptRecoveryPackage(encrypted, PASSWORD)).text).toBe(plain)
  await expect(decryptRecoveryPackage(encrypted, PASSWORD.trim())).rejects.toThrow(WRONG)
  // The same text under the same password gets a new random salt.
  const again = await (await encryptRecoveryPackage(new Blob([plain]), PASSWORD)).text()
  expect(JSON.parse(again).salt).not.toBe(JSON.parse(encrypted).salt)

  // Order and indentation of the members may change, because the header that the cipher vouches
  // for is rebuilt in its fixed order when the file is opened.
  const turned = Object.fromEntries(Object.entries(JSON.parse(encrypted)).reverse())
  expect((await decryptRecoveryPackage(JSON.stringify(turned, null, 2), PASSWORD)).text).toBe(plain)
})

/**
 * Gives another first character that is still base64, so decoding and lengths pass and the cipher
 * has to notice the change.
 */
const flip = (text: string) => (text.startsWith('A') ? 'B' : 'A') + text.slice(1)

// The sentence tells which check refused. A salt of 16 bytes takes 24 characters with '==' at its
// end, and 15 bytes decode well but miss the length; 'AAAA' gives 3 bytes, fewer than the 16 of
// the tag.
test.each<[fault: string, change: (envelope: any) => unknown, sentence: string]>([
  ['another byte', (envelope) => (envelope.ciphertext = flip(envelope.ciphertext)), WRONG],
  ['another start', (envelope) => (envelope.iv = flip(envelope.iv)), WRONG],
  ['fewer rounds', (envelope) => (envelope.iterations = 1), '加密恢复包版本或算法不受支持，请保留原文件'],
  ['a member more', (envelope) => (envelope.hint = '蛙'), '加密恢复包版本或算法不受支持，请保留原文件'],
  ['short salt', (envelope) => (envelope.salt = btoa('x'.repeat(15))), CHANGED],
  ['salt without its end', (envelope) => (envelope.salt = envelope.salt.replace('==', '')), CHANGED],
  ['a broken line', (envelope) => (envelope.salt = envelope.salt.replace('==', '=\n')), '加密恢复包编码无效'],
  ['a figure for a text', (envelope) => (envelope.salt = 1234), '加密恢复包编码无效'],
  ['next to nothing', (envelope) => (envelope.ciphertext = 'AAAA'), '加密恢复包不完整'],
])('an encrypted file with %s is refused', async (_, change, sentence) => {
  const envelope = JSON.parse(encrypted)
  change(envelope)
  await expect(decryptRecoveryPackage(JSON.stringify(envelope), PASSWORD)).rejects.toThrow(sentence)
})

// The first has 11 characters, one too few; the second is long enough but blank; the third is one
// character too long.
test.each(['十一个字的密码还是太短', ' '.repeat(12), 'x'.repeat(1025)])(
  'nobody gets a file under a weak password: %j',
  async (password) => {
    await expect(encryptRecoveryPackage(new Blob([plain]), password)).rejects.toThrow('须为 12–1024 个字符')
  },
)

test('what is no sound package is not encrypted', async () => {
  const damaged = new Blob([plain.replace('大碗', '小碗')])
  await expect(encryptRecoveryPackage(damaged, PASSWORD)).rejects.toThrow('恢复包校验失败')
})
