/*
 * Tests what the reader of packages accepts and with which sentence it refuses the rest. Damage
 * that leaves the digest as it was must fail on the digest; damage made through `forge` carries a
 * fitting digest, so that the checks of structure, manifest and pictures have to find it.
 */
import { expect, test } from 'vitest'
import { sha256 } from '@/base/sha256'
import { parseRecoveryPackage } from './parse-package'
import { MAX_RECOVERY_BYTES, type RecoveryPackage } from './recovery-package'
import { packageText } from './test-package'

const DAMAGED = '恢复包校验失败，文件可能已损坏或被修改'

/** Changes a sound package, as somebody would who can write the digest anew. */
async function forge(change: (content: RecoveryPackage) => unknown): Promise<string> {
  const content: RecoveryPackage = JSON.parse(await packageText())
  change(content)
  // The digest covers all members but `integrity`, as compact JSON in their own order, the same
  // text that the reader digests.
  const { integrity, ...members } = content
  const digest = await sha256(new TextEncoder().encode(JSON.stringify(members)))
  return JSON.stringify({ ...members, integrity: { ...integrity, digest } })
}

test('a package is sound however it is indented, and no longer when one of its bytes is another', async () => {
  const text = await packageText()
  const read = await parseRecoveryPackage(text)
  expect(read).toEqual(JSON.parse(text))
  expect(await parseRecoveryPackage(JSON.stringify(read, null, 2))).toEqual(read)

  // Moves the first member of a record to its end. The values stay equal, but the digest depends
  // on the order.
  const [member, ...members] = Object.entries(read.data.transactions[0]!)
  const turned = { ...Object.fromEntries(members), [member![0]]: member![1] }
  // In turn: a changed name, a digest in capitals, no integrity at all, and a record with its
  // members in another order.
  const damaged = [
    text.replace('大碗', '小碗'),
    text.replace(read.integrity.digest, read.integrity.digest.toUpperCase()),
    text.replace(/,"integrity".*/, '}'),
    text.replace(JSON.stringify(read.data.transactions[0]), JSON.stringify(turned)),
  ]
  for (const one of damaged) await expect(parseRecoveryPackage(one)).rejects.toThrow(DAMAGED)
})

test('a file that is too large is refused before it is read', async () => {
  // The first is too long by its characters alone. The second has 89,478,486 characters, far below
  // the limit, but each takes 3 bytes, which makes 268,435,458 against the 268,435,456 allowed.
  // Neither is JSON, so the sentence also shows that size is checked first.
  const tooLarge = ['x'.repeat(MAX_RECOVERY_BYTES + 1), '账'.repeat(MAX_RECOVERY_BYTES / 3 + 1)]
  for (const text of tooLarge) await expect(parseRecoveryPackage(text)).rejects.toThrow('恢复包超过 256 MiB')
})

/**
 * A case adds this setting twice, or once under a key that must be refused.
 */
const setting = { key: 'cq_active_book_lin', value: 'home' }

// The cases go roughly the way of the reader: head, sections, records, settings, then the
// manifest. The broken pictures come to light while the manifest is worked out anew, before the
// two manifests are compared, and so fail with a sentence about the attachment: 'AAA' is no whole
// group of four characters, and 'AA A' has four but one is a space.
test.each<[fault: string, change: (content: any) => unknown, sentence: string]>([
  [
    'an old backup',
    (content) => delete content.format,
    '请选择新版离线恢复包；旧版 JSON 请使用旧数据恢复入口',
  ],
  [
    'a newer one',
    (content) => (content.schema_version = 2),
    '恢复包版本不受支持，请保留原文件并更新应用后重试',
  ],
  ['nobody’s', (content) => (content.user_key = 'guest'), '恢复包身份或数据结构不完整'],
  ['one without a day', (content) => (content.exported_at = '昨天'), '恢复包身份或数据结构不完整'],
  ['one that lacks a section', (content) => delete content.data.meta, '恢复包数据范围不完整或不受支持'],
  ['one with a section more', (content) => (content.data.vault = []), '恢复包数据范围不完整或不受支持'],
  ['a section that is no list', (content) => (content.data.meta = {}), '恢复包缺少 meta'],
  [
    'a record without a name',
    (content) => (content.data.transactions[0].id = 7),
    'transactions 存在无效主键',
  ],
  ['nothing for a record', (content) => (content.data.conflicts[0] = null), 'conflicts 存在无效主键'],
  [
    'a picture that is there twice',
    ({ data }) => data.local_attachments.push(data.local_attachments[0]),
    'local_attachments 存在重复主键',
  ],
  [
    'a setting of somebody else',
    (content) => content.sidecars.push({ ...setting, key: 'cq_active_book_mei' }),
    '恢复包包含重复、跨账号或不允许的本地设置',
  ],
  [
    'a setting that no package holds',
    (content) => content.sidecars.push({ ...setting, key: 'cq_token' }),
    '恢复包包含重复、跨账号或不允许的本地设置',
  ],
  [
    'a setting that is there twice',
    (content) => content.sidecars.push(setting, setting),
    '恢复包包含重复、跨账号或不允许的本地设置',
  ],
  [
    'a manifest that tells less',
    (content) => (content.manifest.unavailable_images = []),
    '恢复包清单与账目或附件不一致',
  ],
  [
    'a picture cut short',
    ({ data }) => (data.local_attachments[0].data_url = 'data:image/jpeg;base64,AAA'),
    '附件编码不完整',
  ],
  [
    'a picture with a gap',
    ({ data }) => (data.local_attachments[0].data_url = 'data:image/jpeg;base64,AA A'),
    '附件编码无效',
  ],
])('%s is refused, though its digest is right', async (_, change, sentence) => {
  await expect(parseRecoveryPackage(await forge(change))).rejects.toThrow(sentence)
})

test('what is no JSON at all is told apart', async () => {
  // This fails at parsing, before the format is looked at, so it gets another sentence than an old
  // backup.
  await expect(parseRecoveryPackage('日期,金额')).rejects.toThrow('恢复包不是有效 JSON')
})
