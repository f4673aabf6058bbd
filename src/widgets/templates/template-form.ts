import { whyNot } from '@/base/failure'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { toMinorUnits } from '@/ledger/money'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { QuickTemplate } from '@/link/templates/quick-templates'

export interface Choices {
  categories: CategoryRow[]
  accounts: AccountRow[]
}

export function newTemplate({ categories, accounts }: Choices): QuickTemplate {
  return {
    id: `tpl_${Date.now()}`,
    name: '',
    icon: '🏷️',
    type: 'EXPENSE',
    amount: 10,
    category: categories.find(({ type }) => type === 'EXPENSE')?.name ?? '餐饮',
    account: everydayAccounts(accounts)[0]?.name ?? '微信支付',
    tag: '',
    remark: '',
  }
}

/** Turns the template into an expense or an income. Its category gives way to one of that side. */
export function changeType(template: QuickTemplate, type: QuickTemplate['type'], categories: CategoryRow[]) {
  template.type = type
  const names = categories.filter((category) => category.type === type).map(({ name }) => name)
  if (!names.includes(template.category)) template.category = names[0] ?? template.category
}

/** What is still missing, or could never be booked. */
export function findProblem({ name, amount }: QuickTemplate, currency: string): string | undefined {
  if (!name.trim()) return '请输入模板名称'
  return amount > 0 ? whyNot(() => toMinorUnits(amount, currency)) : '请输入大于 0 的有效金额'
}

/** What can be chosen by name. A name that this book does not know stays: another one may. */
export const namesWith = (own: string, entries: { name: string }[]) =>
  [...new Set([...entries.map(({ name }) => name), own])].map((name) => ({ value: name, text: name }))
