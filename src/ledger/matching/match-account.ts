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

const onlyOne = (accounts: AccountRow[]) => (accounts.length === 1 ? accounts[0] : undefined)
