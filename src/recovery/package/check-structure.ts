/*
 * Checks the shape of a parsed package before anyone relies on its type: the head first, then the
 * sections of records, then the settings. The first fault ends the work with a Failure whose
 * sentence names the kind of trouble. The walk over the records is sliced work, so the caller has
 * to run the generator, as calling it alone checks nothing.
 */
import { Failure } from '@/base/failure'
import { isObject } from '@/base/is-object'
import { inBatches, type SlicedWork } from '@/base/slices'
import { FIRST_SECTIONS, RECOVERY_FORMAT, SECTION_KEYS, SECTIONS } from './recovery-package'
import { isSidecarOf } from './sidecars'

/** Refuses what is no package of this version. What stands inside the records is not looked at. */
export function* checkStructure(content: unknown): SlicedWork<void> {
  if (!isObject(content) || content.format !== RECOVERY_FORMAT) {
    throw new Failure('请选择新版离线恢复包；旧版 JSON 请使用旧数据恢复入口')
  }
  if (content.schema_version !== 1 || content.database_version !== 7) {
    throw new Failure('恢复包版本不受支持，请保留原文件并更新应用后重试')
  }
  const { user_key, exported_at, data, sidecars } = content
  // Records made without a login belong to 'guest', and such a package is refused here.
  const isOwned = isName(user_key) && user_key !== 'guest'
  const isDated = isName(exported_at) && !Number.isNaN(Date.parse(exported_at))
  if (!isOwned || !isDated || !isObject(data) || !Array.isArray(sidecars)) {
    throw new Failure('恢复包身份或数据结构不完整')
  }
  yield* checkSections(data)
  checkSidecars(user_key, sidecars)
}

function* checkSections(data: Record<string, unknown>): SlicedWork<void> {
  const sections = SECTIONS.filter((section) => section in data)
  // Equal counts mean that no unknown section stands in the data: ten members of which nine are
  // known give 10 against 9.
  const isKnown = Object.keys(data).length === sections.length
  if (!isKnown || !FIRST_SECTIONS.every((section) => section in data)) {
    throw new Failure('恢复包数据范围不完整或不受支持')
  }
  for (const section of sections) {
    const records = data[section]
    if (!Array.isArray(records)) throw new Failure(`恢复包缺少 ${section}`)
    const known = new Set<string>()
    yield* inBatches(records, (record) => {
      // The key is read before the record is known to be an object, hence the `?.`: null gives
      // undefined members, which the next line refuses.
      const key = SECTION_KEYS[section].map((member) => record?.[member])
      if (!isObject(record) || !key.every(isName)) throw new Failure(`${section} 存在无效主键`)
      // The separator keeps the keys ['a', 'bc'] and ['ab', 'c'] apart.
      const name = key.join('\0')
      if (known.has(name)) throw new Failure(`${section} 存在重复主键`)
      known.add(name)
    })
  }
}

function checkSidecars(userId: string, sidecars: unknown[]) {
  const known = new Set<string>()
  for (const sidecar of sidecars) {
    // What is no object yields no key and fails the first condition below.
    const { key, value } = isObject(sidecar) ? sidecar : {}
    if (!isName(key) || typeof value !== 'string' || !isSidecarOf(userId, key) || known.has(key)) {
      throw new Failure('恢复包包含重复、跨账号或不允许的本地设置')
    }
    known.add(key)
  }
}

const isName = (value: unknown): value is string => typeof value === 'string' && value !== ''
