import { everydayAccounts } from './everyday-accounts'
import type { AccountRow } from './types'

/** What stands in place of an account's name for whoever wants none. */
export const NO_ACCOUNT = '不关联账户'

/** What a person may have chosen for new records. */
interface Choices {
  default_expense_account_id?: string | null
  default_income_account_id?: string | null
  default_income_account_name?: string | null
  hidden_account_ids?: string | string[] | null
}

/** The accounts that everyday money goes through, without those that the person has hidden. */
export function offeredAccounts(accounts: AccountRow[], preferences: Choices) {
  const everyday = everydayAccounts(accounts)
  const hidden = hiddenAccountIds(preferences)
  const shown = everyday.filter(({ id }) => !hidden.includes(id))
  return shown.length ? shown : everyday
}

/** The account of a new record: the preferred one, else the one that most likely pays. Income can prefer to have none. */
export function defaultAccount(
  offered: AccountRow[],
  type: 'EXPENSE' | 'INCOME',
  preferences: Choices,
): AccountRow | undefined {
  const { default_expense_account_id, default_income_account_id, default_income_account_name } = preferences
  if (type === 'INCOME' && default_income_account_name === NO_ACCOUNT) return undefined
  const preferred = type === 'EXPENSE' ? default_expense_account_id : default_income_account_id
  return (
    offered.find(({ id }) => id === preferred) ??
    offered.find(({ name }) => /招商|工资/.test(name)) ??
    offered.find(({ name }) => /建设银行|建行/.test(name)) ??
    offered.find(({ name, type: kind }) => name.includes('微信') || kind === 'WECHAT') ??
    offered[0]
  )
}

/** Its subtitle, which usually tells more than its kind. */
export const describeAccount = ({ sub_title, type }: AccountRow): string =>
  sub_title || (type === 'CREDIT_CARD' ? '信用卡' : '储蓄卡/零钱')

/** Both: whoever corrects a record may know the account by either. One that is gone has no kind. */
export function describeWithKind({ sub_title, type }: AccountRow): string {
  const kind = type && ({ CREDIT_CARD: '信用卡', ALIPAY: '第三方支付' }[type] ?? '储蓄卡/零钱')
  return [kind, sub_title].filter(Boolean).join(' · ')
}

export function hiddenAccountIds({ hidden_account_ids: ids }: Choices): string[] {
  if (Array.isArray(ids)) return ids
  try {
    const parsed = JSON.parse(ids ?? '[]')
    return Array.isArray(parsed) ? parsed : []
  } catch {
    return []
  }
}
