import { detectBankName } from '@/ledger/matching/match-account'
import { textAt, type Columns } from '@/ledger/statements/columns'

const APPS: [name: RegExp, balance: string][] = [
  [/微信|财付通/, '微信零钱'],
  [/支付宝/, '支付宝余额'],
]

/** What the payment app that these words name calls the money that it keeps itself. */
export const appBalanceIn = (words: string) => APPS.find(([name]) => name.test(words))?.[1] ?? ''
const CARD_NUMBER = /(?:[账帐卡]号|[账帐]户|尾号)(?:后四位|末四位|后4位)?[\s:：,（(]*([\dx*][\dx* -]*)/i

/** The account that a whole file is about, named above its lines as a payment app would name it on each. */
export function accountAbove(above: string, { balance }: Columns): string {
  // The bill of a credit card tells no balances.
  const card = () => describeCard(balance.length ? `${above}储蓄卡` : above, CARD_NUMBER.exec(above)?.[1])
  return appBalanceIn(above) || card()
}

/** Most of the digits are hidden, and the last ones are enough. */
function describeCard(text: string, number = ''): string {
  const tail = number.replace(/\D/g, '').slice(-4)
  const kind = /信用卡|贷记卡|储蓄卡|借记卡/.exec(text)?.[0] ?? ''
  return `${detectBankName(text) ?? ''}${kind}${tail.length === 4 ? tail : ''}`
}

/** The account of a payment: its line names it, or else the whole file. */
export function accountIn({ account, card, state }: Columns, cells: string[], ofFile: string): string {
  // Of what came in, payment apps tell only the state: 已存入零钱.
  const named = textAt(account, cells) || /^已存入(.+)/.exec(textAt(state, cells))?.[1]
  // 余额&优惠: a voucher has paid a part.
  const [first = ''] = named?.split('&') ?? []
  if (/^(?:账户)?余额$/.test(first)) return ofFile
  if (first) return first
  const number = textAt(card, cells)
  return number ? describeCard(ofFile, number) : ofFile
}
