import type { AccountRow } from '../types'
import { BANK_ALIASES } from './bank-aliases'

const BANKS = BANK_ALIASES.map(([name, aliases]) => ({ name, aliases: aliases.split(' ') }))

/** What wallets are called, and which accounts they can be. The first word that a hint contains counts. */
const WALLETS: [word: string, fits: (name: string, type?: string) => boolean][] = [
  ['零钱通', (name) => name.includes('零钱通')],
  ['余额宝', (name) => name.includes('余额宝')],
  ['花呗', (name) => name.includes('花呗')],
  [
    '微信零钱',
    (name, type) =>
      !name.includes('零钱通') && (type === 'WECHAT' || name.includes('微信') || name === '零钱'),
  ],
  [
    '支付宝余额',
    (name, type) =>
      !/花呗|余额宝/.test(name) && (type === 'ALIPAY' || name === '支付宝' || name.includes('支付宝余额')),
  ],
]

const PAYMENT_APPS: [channel: string, words: RegExp][] = [
  ['WECHAT', /微信|零钱/],
  ['ALIPAY', /支付宝|花呗|余额宝/],
]

/** The one account that a hint such as `招商银行储蓄卡(1234)` or `零钱` can mean. Of several it takes none. */
export function matchAccountStrict(hint: string, accounts: AccountRow[]): AccountRow | undefined {
  const text = hint.trim().toLowerCase()
  const bank = detectBankName(text)
  const numbers = text.match(/\d{4,}/g) ?? []
  if (!text || bank === null || numbers.length > 1) return undefined

  const isOfBank = ({ name }: AccountRow) => detectBankName(name) === bank
  if (numbers[0]) {
    const tail = numbers[0].slice(-4)
    return onlyOne(accounts.filter((account) => endsWith(account, tail) && (!bank || isOfBank(account))))
  }
  const ofBank = bank ? accounts.filter(isOfBank) : []
  if (ofBank.length) return onlyOne(ofBank)

  const wallet = text === '零钱' ? '微信零钱' : text
  const fits = WALLETS.find(([word]) => wallet.includes(word))?.[1]
  return fits && onlyOne(accounts.filter(({ name, type }) => fits(name.toLowerCase(), type?.toUpperCase())))
}

/**
 * The account that a line of a bank's or payment app's file names. Few people write down the number of a card: the only one
 * of its kind at its bank is meant all the same.
 */
export function matchBillAccount(hint: string, accounts: AccountRow[]): AccountRow | undefined {
  const isCredit = /信用卡|贷记卡/.test(hint)
  const isOpen = !isCredit && !/储蓄卡|借记卡/.test(hint)
  const fitting = accounts.filter((account) => isOpen || isCreditCard(account) === isCredit)
  const named = accounts.find(({ name }) => name === hint) ?? matchAccountStrict(hint, fitting)
  if (named || !detectBankName(hint)) return named
  const unnumbered = fitting.filter(({ name, card_number = '' }) => !/\d{4}/.test(name + card_number))
  return matchAccountStrict(hint.replace(/\d+/g, ''), unnumbered)
}

/**
 * The debit card that a bank's notice such as `建设银行储蓄卡(1234)` is about: the one of that bank with that number, or
 * none.
 */
export function matchDebitCardByTail(hint: string, accounts: AccountRow[]): AccountRow | undefined {
  const numbers = hint.match(/\d+/g) ?? []
  const bank = onlyOne(banksIn(hint))
  if (!bank || numbers.length !== 1 || numbers[0]!.length !== 4) return undefined
  const isFitting = (account: AccountRow) =>
    isDebitCard(account) && onlyOne(banksIn(account.name)) === bank && hasTail(account, numbers[0]!)
  return onlyOne(accounts.filter(isFitting))
}

/** The account that a payment most likely came from: always one, when there are any. */
export function matchAccountLoose(
  hint: string,
  channel: string,
  accounts: AccountRow[],
): AccountRow | undefined {
  const certain = matchAccountStrict(hint, accounts)
  if (certain) return certain
  const text = hint.trim().toLowerCase()
  // Many cards begin with the same digits.
  const tail = text
    .match(/\d{4,}/g)
    ?.at(-1)
    ?.slice(-4)
  const numbered = tail ? accounts.filter((account) => endsWith(account, tail)) : []
  const isOfBank = ({ name }: AccountRow) => bankNameMatches(name, text)
  const ofBank = accounts.filter(isOfBank)
  return (
    numbered.find(isOfBank) ??
    numbered[0] ??
    ofBank.find(({ name, type }) => type === 'DEBIT_CARD' || /储蓄|借记/.test(name)) ??
    ofBank[0] ??
    matchWallet(text, channel.trim().toUpperCase(), accounts) ??
    accounts.find(({ is_default }) => is_default) ??
    accounts[0]
  )
}

function matchWallet(text: string, channel: string, accounts: AccountRow[]): AccountRow | undefined {
  const word = ['余额宝', '花呗', '零钱通'].find((name) => text.includes(name))
  const named = word && accounts.find(({ name }) => name.includes(word))
  if (named) return named
  for (const [app, words] of PAYMENT_APPS) {
    if (channel !== app && !words.test(text)) continue
    const account = accounts.find(({ name, type }) => words.test(name) || type?.toUpperCase().includes(app))
    if (account) return account
  }
  return undefined
}

/** Whether two texts can name the same bank, or one holds the other. */
export function bankNameMatches(one: string, other: string): boolean {
  const [first, second] = [one.toLowerCase(), other.toLowerCase()]
  if (!first || !second) return false
  const banks = banksIn(second)
  return (
    first.includes(second) || second.includes(first) || banksIn(first).some((bank) => banks.includes(bank))
  )
}

/** The bank that a text names, also one that we don't list. `null` when it could be either of two. */
export function detectBankName(text: string): string | null | undefined {
  const words = text.toLowerCase()
  const named = BANKS.map(({ name, aliases }) => ({
    name,
    length: Math.max(0, ...aliases.filter((alias) => words.includes(alias)).map((alias) => alias.length)),
  }))
  const [first, second] = named.filter(({ length }) => length).sort((a, b) => b.length - a.length)
  if (!first) return /\p{Unified_Ideograph}{2,10}银行/u.exec(words)?.[0]
  return first.length === second?.length ? null : first.name
}

function endsWith({ card_number, name }: AccountRow, tail: string): boolean {
  const isInName = new RegExp(`(?<!\\d)${tail}(?!\\d)`).test(name)
  return isInName || Boolean(card_number?.replace(/\D/g, '').endsWith(tail))
}

/** Like `endsWith`, but a card number that is known decides alone. */
function hasTail(account: AccountRow, tail: string): boolean {
  const digits = account.card_number?.replace(/\D/g, '') ?? ''
  return digits.length < 4 ? endsWith(account, tail) : digits.endsWith(tail)
}

const isCreditCard = ({ name, type = '', group_type = '' }: AccountRow) =>
  type.toUpperCase() === 'CREDIT_CARD' || group_type.toUpperCase() === 'CREDIT' || /信用卡|贷记卡/.test(name)

function isDebitCard(account: AccountRow): boolean {
  const { name, type = '' } = account
  const kind = type.toUpperCase()
  if (isCreditCard(account)) return false
  return kind ? ['DEBIT_CARD', 'SAVINGS'].includes(kind) : /储蓄|借记/.test(name)
}

function banksIn(text: string): string[] {
  const words = text.toLowerCase()
  return BANKS.filter(({ aliases }) => aliases.some((alias) => words.includes(alias))).map(({ name }) => name)
}

const onlyOne = <T>(found: T[]) => (found.length === 1 ? found[0] : undefined)
