import { formatMinorUnits } from '@/ledger/money'
import type { AccountRow, CategoryRow, MetadataKind } from '@/ledger/types'
import { insist, Rejection } from './booking'
import { isObject } from './pushed-event'

export type Fields = Record<string, unknown>

/** What a person can change of a category or account, and must have seen as it is to delete it. */
export const EDITABLE: Record<MetadataKind, string[]> = {
  category: ['name', 'icon_key', 'sort_order'],
  account: ['name', 'sub_title', 'card_number', 'icon', 'sort_order'],
}

const LONGEST_TEXT = 100

export function editedFields(kind: MetadataKind, data: unknown): Fields {
  return checkFields(data, EDITABLE[kind])
}

export function newCategory(data: unknown): Omit<CategoryRow, 'id'> {
  const fields = checkFields(data, [...EDITABLE.category, 'type'])
  const { name, type } = fields as Partial<CategoryRow>
  if (!name || (type !== 'EXPENSE' && type !== 'INCOME')) throw new Rejection('INVALID', '分类内容无效')
  return { ...fields, name, type, is_preset: 0 }
}

export function newAccount(data: unknown, bookCurrency: string): Omit<AccountRow, 'id'> {
  const opening = ['currency', 'initial_balance', 'initial_balance_minor']
  const fields = checkFields(data, [...EDITABLE.account, 'type', 'group_type', ...opening])
  const { name, currency = bookCurrency, initial_balance_minor = 0 } = fields as Partial<AccountRow>
  if (!name || currency !== bookCurrency) throw new Rejection('INVALID', '账户内容无效')
  const initial_balance = insist(() => formatMinorUnits(initial_balance_minor, currency))
  return { ...fields, name, currency, initial_balance, initial_balance_minor, is_system: 0 }
}

/** Compares as the person saw it: an empty field and a missing one look alike. */
export function isUnchanged(row: object, base: unknown, fields: string[]): boolean {
  const current = row as Fields
  return isObject(base) && fields.every((field) => shown(current[field], field) === shown(base[field], field))
}

const shown = (value: unknown, field: string) => String(value ?? (field === 'sort_order' ? 0 : '')).trim()

function checkFields(data: unknown, allowed: string[]): Fields {
  const isFit = ([name, value]: [string, unknown]) => allowed.includes(name) && isFitting(name, value)
  if (!isObject(data) || !Object.entries(data).every(isFit)) throw new Rejection('INVALID', '资料内容无效')
  return data
}

function isFitting(name: string, value: unknown): boolean {
  if (name === 'sort_order' || name === 'initial_balance_minor') return Number.isSafeInteger(value)
  return typeof value === 'string' && value.length <= LONGEST_TEXT && (name !== 'name' || value.trim() !== '')
}
