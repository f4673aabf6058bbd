import { Failure } from '@/base/failure'
import { isObject } from '@/base/is-object'
import { formatMinorUnits, parseBalanceMinor } from './money'
import type { EntryFields, OutboxAction } from './outbox-event'
import type { MetadataKind } from './types'

// What may stand in a category or an account, on the device and on the server.

type EntryValues = Record<string, unknown>

/** The texts that a person can edit, with the characters they may have. */
const EDITABLE_TEXTS: Record<MetadataKind, Record<string, number>> = {
  category: { name: 6, icon_key: 50 },
  account: { name: 100, sub_title: 100, card_number: 100, icon: 50 },
}

const FIELDS_OF_NEW_ENTRIES: Record<MetadataKind, string[]> = {
  category: ['type'],
  account: ['type', 'group_type', 'initial_balance', 'initial_balance_minor', 'currency'],
}

const HIGHEST_SORT_ORDER = 2 ** 31 - 1
const LONGEST_ACCOUNT_TYPE = 30
const LONGEST_BALANCE = 128

/** The fields of an entry that can be edited, and that a deletion must have seen as they are. */
export const metadataBaseFields = (kind: MetadataKind) => [...Object.keys(EDITABLE_TEXTS[kind]), 'sort_order']

/** What makes an entry, as if it were new. */
export function fieldsOfEntry(kind: MetadataKind, entry: object): EntryFields {
  const fields = [...metadataBaseFields(kind), ...FIELDS_OF_NEW_ENTRIES[kind]]
  const values = entry as EntryValues
  return Object.fromEntries(
    fields.filter((field) => values[field] != null).map((field) => [field, values[field]]),
  ) as EntryFields
}

export function normalizeMetadataValue(value: unknown, field: string): string | number {
  return field === 'sort_order' ? Number(value || 0) : String(value ?? '').trim()
}

/** Whether the person saw an entry as it is now when they changed it. */
export function sawPresentValues(base: unknown, fields: string[], current: object): boolean {
  return (
    isObject(base) &&
    Object.keys(base).length === fields.length &&
    fields.every((field) => base[field] === normalizeMetadataValue((current as EntryValues)[field], field))
  )
}

/** Checks the fields of a new or changed category or account, and gives them in the form in which they are stored. */
export function validateMetadataData(kind: MetadataKind, action: OutboxAction, data: unknown): EntryFields {
  if ((action !== 'CREATE' && action !== 'UPDATE') || !isObject(data)) throw new Failure('资料操作无效')

  const editable = metadataBaseFields(kind)
  const allowed = action === 'CREATE' ? [...editable, ...FIELDS_OF_NEW_ENTRIES[kind]] : editable
  const names = Object.keys(data)
  if (!names.length || !names.every((name) => allowed.includes(name)))
    throw new Failure('资料包含不支持的字段')

  const fields = { ...data } as EntryFields
  for (const name of editable) {
    if (!(name in fields)) continue
    if (!isValidField(kind, name, fields[name])) throw new Failure('资料名称、文本长度或排序值无效')
    fields[name] = normalizeMetadataValue(fields[name], name)
  }
  if (action === 'UPDATE') return fields
  if (!fields.name) throw new Failure('名称不能为空')
  return kind === 'category' ? newCategory(fields) : newAccount(fields)
}

function isValidField(kind: MetadataKind, name: string, value: unknown): boolean {
  if (name === 'sort_order') {
    return Number.isInteger(value) && Number(value) >= 0 && Number(value) <= HIGHEST_SORT_ORDER
  }
  if (typeof value !== 'string') return false
  const characters = [...value.trim()].length
  return characters <= EDITABLE_TEXTS[kind][name]! && (name !== 'name' || characters > 0)
}

function newCategory(fields: EntryFields): EntryFields {
  if (fields.type !== 'EXPENSE' && fields.type !== 'INCOME') throw new Failure('分类类型无效')
  return fields
}

function newAccount(fields: EntryFields): EntryFields {
  const { initial_balance = 0, initial_balance_minor, currency = 'CNY' } = fields
  const { type = 'OTHER', group_type = 'CUSTOM' } = fields
  const balance = String(initial_balance).trim()
  if (balance.length > LONGEST_BALANCE || !/^-?\+?\d+(\.\d*)?$/.test(balance)) {
    throw new Failure('初始余额必须是有效十进制数')
  }
  const minor = parseBalanceMinor(balance, String(currency))
  if ((initial_balance_minor ?? minor) !== minor) throw new Failure('初始余额与最小单位不一致')
  if (![type, group_type].every(isAccountType)) throw new Failure('账户类型无效')
  return {
    ...fields,
    type,
    group_type,
    initial_balance: formatMinorUnits(minor, String(currency)),
    initial_balance_minor: minor,
  }
}

const isAccountType = (value: unknown) =>
  typeof value === 'string' && value.length > 0 && value.length <= LONGEST_ACCOUNT_TYPE
