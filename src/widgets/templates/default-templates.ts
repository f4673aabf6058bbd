/*
 * Holds the example templates in short rows and spreads them into full `QuickTemplate` objects,
 * each of them an expense.
 */
import type { QuickTemplate } from '@/link/templates/quick-templates'

/**
 * The last four texts are category, account, tag and remark, in this order. Their types are alike,
 * so the compiler would not notice a swap.
 */
type Row = [id: string, icon: string, name: string, amount: number, ...rest: [string, string, string, string]]

/** What a device begins with, as examples. */
const ROWS: Row[] = [
  ['tpl_breakfast', '🥟', '早餐豆浆包子', 15, '餐饮', '微信支付', '早餐', '早餐快捷入账'],
  ['tpl_coffee', '☕', '瑞幸生椰拿铁', 18, '餐饮', '微信支付', '咖啡', '下午提神咖啡'],
  ['tpl_metro', '🚇', '地铁上下班通勤', 6, '交通', '支付宝', '地铁', '地铁扫码乘车'],
  ['tpl_lunch', '🍱', '工作日精选午餐', 30, '餐饮', '微信支付', '午餐', '工作日快餐'],
]

export const DEFAULT_QUICK_TEMPLATES = ROWS.map(
  ([id, icon, name, amount, category, account, tag, remark]): QuickTemplate => ({
    id,
    name,
    icon,
    type: 'EXPENSE',
    amount,
    category,
    account,
    tag,
    remark,
  }),
)
