import { BANK_ALIASES } from '@/ledger/matching/bank-aliases'
import { matchAccountStrict } from '@/ledger/matching/match-account'
import type { AccountRow } from '@/ledger/types'
import type { Place } from './places'

export interface NamedAccount extends Place {
  /** Nothing when the book has none, or several, that it can mean. */
  account?: AccountRow
  /** What the sentence calls it. */
  name: string
}

const names = BANK_ALIASES.flatMap(([, aliases]) => aliases.split(' ')).filter((name) => !/^[a-z]/.test(name))
const CARD = '(?:储蓄卡|信用卡|借记卡|银行卡|工资卡|卡|银行)'
/** 中信 and 兴业 are names of many things; with 银行, 行 or a card they are banks. */
const BANK = `(?:${names.filter((name) => name.endsWith('行')).join('|')})${CARD}?|(?:${names.join('|')})${CARD}|(?!\\p{Script=Han}{0,3}[去到在从给跑的])\\p{Script=Han}{2,4}银行${CARD}?`
const TAIL = '(?:尾号|末四位)?\\s?[(（]?\\d{4}[)）]?(?![\\d.元块])'
const WALLET =
  '零钱通|余额宝|微信零钱|支付宝余额|微信|支付宝|花呗|白条|云闪付|零钱|现金|信用卡|银行卡|工资卡|wx|zfb'
const PAID = '(?:钱包|账户|里)?(?:支付|付款|付账|付的|付了|付|扣款|扣的|扣了|扣|刷的|刷了)?(?:的)?'

const BY = String.raw`(?:都|全)?(?:是|用的?|刷的?|走|从|通过|入账|到账|打[到进]|[发汇]到|存[到进入]|[到进])?\s?`

const HINT = new RegExp(`${BY}(?<hint>(?:${BANK})(?:${TAIL})?|尾号\\s?\\d{4}(?:的卡)?|${WALLET})${PAID}`, 'u')

/** What the book's own names don't say. */
const MEANINGS: Record<string, string> = {
  微信: '微信零钱',
  支付宝: '支付宝余额',
  wx: '微信零钱',
  zfb: '支付宝余额',
}

/** The account that a sentence names as the one that paid, or was paid. */
export function findAccount(text: string, accounts: AccountRow[]): NamedAccount | undefined {
  const [own] = accounts
    .flatMap((account) => namesOf(account, accounts).map((name) => ({ account, name })))
    .filter(({ account, name }) => name.length > 1 && isNamed(account, name, text))
    .sort((a, b) => b.name.length - a.name.length)
  if (own) {
    const escaped = own.name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
    const phrase = new RegExp(`${BY}${escaped}${CARD}?(?:${TAIL})?${PAID}`, 'u')
    const match = phrase.exec(text)!
    return {
      account: own.account,
      name: own.account.name,
      start: match.index,
      end: match.index + match[0].length,
    }
  }
  const match = HINT.exec(text)
  if (!match) return undefined
  const hint = match.groups!.hint!
  const fitting = accounts.filter((account) => isOfKind(account, hint))
  const account = matchAccountStrict(MEANINGS[hint] ?? hint, fitting) ?? onlyOfKind(hint, fitting)
  return { account, name: hint, start: match.index, end: match.index + match[0].length }
}

/** The same for a question, which may be about several: with two cards of a bank, 招行 means both. */
export function findAccounts(text: string, accounts: AccountRow[]) {
  const named = findAccount(text, accounts)
  if (!named) return undefined
  const { account, ...phrase } = named
  const fitting = account ? [account] : accounts.filter((one) => findAccount(phrase.name, [one])?.account)
  return { ...phrase, accounts: fitting }
}

/** Its name, and a subtitle such as 工资卡 that no other account has. */
function namesOf({ name, sub_title = '' }: AccountRow, accounts: AccountRow[]): string[] {
  const isOwn =
    /(?<!^(?:储蓄|借记|信用|银行))[卡户折包]$/.test(sub_title) &&
    onlyOne(accounts, (other) => other.sub_title === sub_title)
  return [name, ...(isOwn ? [sub_title] : [])].map((one) => one.toLowerCase())
}

/** 招商银行信用卡 is not the account 招商银行 from which one draws cash. */
function isNamed(account: AccountRow, name: string, text: string): boolean {
  const place = text.indexOf(name)
  return place >= 0 && isOfKind(account, text.slice(place, place + name.length + CREDIT.length))
}

const CREDIT = '信用卡'

const isOfKind = ({ name, type }: AccountRow, hint: string) =>
  !hint.includes(CREDIT) || type === 'CREDIT_CARD' || name.includes(CREDIT)

function onlyOfKind(hint: string, accounts: AccountRow[]): AccountRow | undefined {
  const kind = { 现金: 'CASH', 信用卡: 'CREDIT_CARD', 银行卡: 'DEBIT_CARD' }[hint]
  return onlyOne(accounts, ({ type, name }) => type === kind || name.includes(hint))
}

function onlyOne(accounts: AccountRow[], fits: (account: AccountRow) => boolean): AccountRow | undefined {
  const fitting = accounts.filter(fits)
  return fitting.length === 1 ? fitting[0] : undefined
}
