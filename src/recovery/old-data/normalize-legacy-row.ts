/*
 * Checks one old record against the target book and builds a row without an id from it. Each
 * reader either returns a usable value or throws, so no half-read record gets through. The code of
 * a failure tells its kind: INVALID for a broken value, UNMAPPED where a chosen mapping can still
 * help.
 */
import { Failure } from '@/base/failure'
import { validateDate } from '@/ledger/calendar'
import { currencyExponent, formatMinorUnits } from '@/ledger/money'
import { mergeTagPatch } from '@/ledger/tags'
import type { TransactionRow } from '@/ledger/types'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import type { LegacyRow } from './legacy-backup'
import { isLegacyId } from './legacy-items'

/** Where old accounts and categories go, as a person has chosen. The empty text stands for none. */
export interface LegacyMappings {
  accounts: Record<string, string>
  /** One old id may have stood for spending and for income. */
  categories: Record<'EXPENSE' | 'INCOME', Record<string, string>>
}

/**
 * Builds new objects on each call, so choices made in one form don't leak into another.
 */
export const noMappings = (): LegacyMappings => ({ accounts: {}, categories: { EXPENSE: {}, INCOME: {} } })

/** What no choice can mend. */
export const invalid = (sentence: string) => new Failure(sentence, { code: 'INVALID' })

/** An old record as one of the book, or the reason why it can't be one. */
export function normalizeLegacyRow(
  source: LegacyRow,
  { book, accounts, categories }: RecoverySnapshot,
  mappings: LegacyMappings,
): Omit<TransactionRow, 'id'> {
  const { type } = source
  if (type !== 'EXPENSE' && type !== 'INCOME') {
    throw new Failure('转账、调账或其他业务需先对账，不能按普通收支回放')
  }
  const currency = book.currency!
  // A record without a currency is taken to be in that of the book.
  if ((source.currency || currency) !== currency) {
    throw new Failure('来源币种与目标账本不同，请另选账本，不能自动换汇')
  }
  const amount_minor = readAmount(source, currency)
  const fitting = categories.filter((category) => category.type === type)
  // Read even where tags exist, so a broken tag refuses the record although tags would win.
  const tag = readText(source.tag, '标签', 100)
  return {
    book_id: book.id,
    type,
    currency,
    amount: formatMinorUnits(amount_minor, currency),
    amount_minor,
    trans_date: readDate(source.trans_date),
    trans_time: readTime(source.trans_time),
    account_id: readEntry(source.account_id, '账户', accounts, mappings.accounts),
    category_id: readEntry(source.category_id, '分类', fitting, mappings.categories[type]),
    ...mergeTagPatch({ tags: (source.tags as string[] | null) ?? (tag ? [tag] : undefined) }),
    notes: readText(source.notes, '备注', 10_000),
    raw_notes: readText(source.raw_notes, '原始备注', 10_000),
    images: readText(source.images, '图片引用', 2 ** 20),
  }
}

/**
 * The minor amount counts alone only where amount is undefined. Where both stand, they must agree:
 * '12.50' with 1250 passes, with 1000 it is refused.
 */
function readAmount({ amount, amount_minor }: LegacyRow, currency: string): number {
  const isMinorOnly = amount === undefined && Number.isSafeInteger(amount_minor)
  const minor = isMinorOnly ? Number(amount_minor) : parseLegacyAmount(amount, currency)
  if (minor <= 0) throw invalid('金额须大于零')
  if ((amount_minor ?? minor) !== minor) throw invalid('整数金额与显示金额不一致，需人工核对')
  return minor
}

/** In the smallest unit of the currency. */
export function parseLegacyAmount(amount: unknown, currency: string): number {
  if (typeof amount !== 'string' && !Number.isFinite(amount)) throw invalid('金额无效')
  // Works on the digits as text, which avoids rounding. With two decimals, '12.5' gives '12' and
  // '5', padded to '1250'; '12.500' gives the same, but '12.505' is refused because a digit other
  // than zero would be lost.
  const [, whole, fraction = ''] = /^(\d+)(?:\.(\d+))?$/.exec(String(amount).trim()) ?? []
  if (!whole) throw invalid('金额须为正数十进制，不接受指数或特殊值')
  const digits = currencyExponent(currency)
  if (/[1-9]/.test(fraction.slice(digits))) throw invalid('金额精度超过目标币种，请人工核对')
  const minor = Number(whole + fraction.slice(0, digits).padEnd(digits, '0'))
  if (!minor || !Number.isSafeInteger(minor)) throw invalid('金额超出安全范围')
  return minor
}

function readDate(value: unknown): string {
  try {
    return validateDate(value)
  } catch {
    // Gives the failure the INVALID code, whatever validateDate threw.
    throw invalid('记账日期无效')
  }
}

function readTime(value: unknown): string | undefined {
  const time = readText(value, '记账时间', 8)
  // Seconds are required, so '08:30' and '24:00:00' are both refused.
  if (time && !/^([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/.test(time)) throw invalid('记账时间无效')
  return time
}

/** Names are never used to guess what an old id stood for. */
function readEntry(
  id: unknown,
  label: string,
  entries: { id: string }[],
  mapping: Record<string, string>,
): string | undefined {
  if (!id) return undefined
  if (!isLegacyId(id)) throw invalid(`${label}标识无效`)
  // Only a missing mapping falls back to the old id. An empty one is kept, passes the next line
  // and comes out as undefined.
  const target = mapping[id] ?? id
  if (!target || entries.some((entry) => entry.id === target)) return target || undefined
  throw new Failure(`${label}不属于目标账本，请明确选择映射`, { code: 'UNMAPPED' })
}

/**
 * Nothing is converted: a number is refused, not turned into text.
 */
function readText(value: unknown, label: string, longest: number): string | undefined {
  if (value === undefined || value === null || value === '') return undefined
  if (typeof value !== 'string' || value.length > longest) {
    throw invalid(`${label} 无效或过长，需人工核对`)
  }
  return value
}
