/*
 * Holds the built-in categories and accounts as constant rows, from which two more values are
 * derived when the module loads. The standard expense categories are cut from the full list by
 * position, and the set of preset ids is collected from all three lists, so a new row enters that
 * set by itself. The rows are shared objects: the cut list holds the same ones as the full list,
 * and a change made in place would show in both.
 */
import type { AccountRow, CategoryRow } from './types'

/**
 * The order matters beyond display, since the first 24 rows are the standard set. It ends with
 * m-exp-24, and m-exp-25 to m-exp-33 are extras. A row inserted among the first 24 would push
 * m-exp-24 out of that set, whereas one added at the end leaves it alone. Keep sort_order in step
 * with the position, and each id unique.
 */
export const PRESET_EXPENSE_CATEGORIES: CategoryRow[] = [
  { id: 'm-exp-1', name: '餐饮', icon_key: 'food', type: 'EXPENSE', is_preset: 1, sort_order: 1 },
  { id: 'm-exp-2', name: '购物', icon_key: 'shopping', type: 'EXPENSE', is_preset: 1, sort_order: 2 },
  { id: 'm-exp-3', name: '日用', icon_key: 'daily', type: 'EXPENSE', is_preset: 1, sort_order: 3 },
  { id: 'm-exp-4', name: '交通', icon_key: 'transport', type: 'EXPENSE', is_preset: 1, sort_order: 4 },
  { id: 'm-exp-5', name: '蔬菜', icon_key: 'vegetable', type: 'EXPENSE', is_preset: 1, sort_order: 5 },
  { id: 'm-exp-6', name: '水果', icon_key: 'fruit', type: 'EXPENSE', is_preset: 1, sort_order: 6 },
  { id: 'm-exp-7', name: '零食', icon_key: 'snack', type: 'EXPENSE', is_preset: 1, sort_order: 7 },
  { id: 'm-exp-8', name: '运动', icon_key: 'sport', type: 'EXPENSE', is_preset: 1, sort_order: 8 },
  { id: 'm-exp-9', name: '娱乐', icon_key: 'entertainment', type: 'EXPENSE', is_preset: 1, sort_order: 9 },
  { id: 'm-exp-10', name: '通讯', icon_key: 'phone', type: 'EXPENSE', is_preset: 1, sort_order: 10 },
  { id: 'm-exp-11', name: '服饰', icon_key: 'clothing', type: 'EXPENSE', is_preset: 1, sort_order: 11 },
  { id: 'm-exp-12', name: '美容', icon_key: 'beauty', type: 'EXPENSE', is_preset: 1, sort_order: 12 },
  { id: 'm-exp-13', name: '住房', icon_key: 'housing', type: 'EXPENSE', is_preset: 1, sort_order: 13 },
  { id: 'm-exp-14', name: '居家', icon_key: 'home', type: 'EXPENSE', is_preset: 1, sort_order: 14 },
  { id: 'm-exp-15', name: '孩子', icon_key: 'child', type: 'EXPENSE', is_preset: 1, sort_order: 15 },
  { id: 'm-exp-16', name: '长辈', icon_key: 'elder', type: 'EXPENSE', is_preset: 1, sort_order: 16 },
  { id: 'm-exp-17', name: '社交', icon_key: 'social', type: 'EXPENSE', is_preset: 1, sort_order: 17 },
  { id: 'm-exp-18', name: '旅行', icon_key: 'travel', type: 'EXPENSE', is_preset: 1, sort_order: 18 },
  { id: 'm-exp-19', name: '烟酒', icon_key: 'tobacco', type: 'EXPENSE', is_preset: 1, sort_order: 19 },
  { id: 'm-exp-20', name: '数码', icon_key: 'digital', type: 'EXPENSE', is_preset: 1, sort_order: 20 },
  { id: 'm-exp-21', name: '汽车', icon_key: 'car', type: 'EXPENSE', is_preset: 1, sort_order: 21 },
  { id: 'm-exp-22', name: '医疗', icon_key: 'hospital', type: 'EXPENSE', is_preset: 1, sort_order: 22 },
  { id: 'm-exp-23', name: '书籍', icon_key: 'book', type: 'EXPENSE', is_preset: 1, sort_order: 23 },
  { id: 'm-exp-24', name: '学习', icon_key: 'study', type: 'EXPENSE', is_preset: 1, sort_order: 24 },
  { id: 'm-exp-25', name: '宠物', icon_key: 'pet', type: 'EXPENSE', is_preset: 1, sort_order: 25 },
  { id: 'm-exp-26', name: '礼金', icon_key: 'ceremony', type: 'EXPENSE', is_preset: 1, sort_order: 26 },
  { id: 'm-exp-27', name: '礼物', icon_key: 'gift', type: 'EXPENSE', is_preset: 1, sort_order: 27 },
  { id: 'm-exp-28', name: '办公', icon_key: 'office', type: 'EXPENSE', is_preset: 1, sort_order: 28 },
  { id: 'm-exp-29', name: '维修', icon_key: 'repair', type: 'EXPENSE', is_preset: 1, sort_order: 29 },
  { id: 'm-exp-30', name: '捐赠', icon_key: 'charity', type: 'EXPENSE', is_preset: 1, sort_order: 30 },
  { id: 'm-exp-31', name: '彩票', icon_key: 'lottery', type: 'EXPENSE', is_preset: 1, sort_order: 31 },
  { id: 'm-exp-32', name: '亲友', icon_key: 'family', type: 'EXPENSE', is_preset: 1, sort_order: 32 },
  { id: 'm-exp-33', name: '其他', icon_key: 'other', type: 'EXPENSE', is_preset: 1, sort_order: 33 },
]

/** What a book goes back to when its categories are reset. */
export const STANDARD_EXPENSE_CATEGORIES = PRESET_EXPENSE_CATEGORIES.slice(0, 24)

/**
 * Here sort_order starts again at 1, so it ranks rows only within one type; sorting a joined list
 * by it alone would mix income with expenses. A name does not identify a row either: 其他 is in both
 * lists, with the same icon, and only id and type tell the two apart.
 */
export const PRESET_INCOME_CATEGORIES: CategoryRow[] = [
  { id: 'm-inc-1', name: '工资', icon_key: 'salary', type: 'INCOME', is_preset: 1, sort_order: 1 },
  { id: 'm-inc-2', name: '兼职', icon_key: 'parttime', type: 'INCOME', is_preset: 1, sort_order: 2 },
  { id: 'm-inc-3', name: '理财', icon_key: 'invest', type: 'INCOME', is_preset: 1, sort_order: 3 },
  { id: 'm-inc-4', name: '奖金', icon_key: 'bonus', type: 'INCOME', is_preset: 1, sort_order: 4 },
  { id: 'm-inc-5', name: '红包', icon_key: 'redpacket', type: 'INCOME', is_preset: 1, sort_order: 5 },
  { id: 'm-inc-6', name: '其他', icon_key: 'other', type: 'INCOME', is_preset: 1, sort_order: 6 },
]

/**
 * The type and the group_type serve different ends: the type tells the kinds of account apart, as
 * when defaultAccount looks for WECHAT, while the group_type decides under which heading
 * summarizeAssets puts the balance. The first two rows thus differ in type but share VIRTUAL.
 * Given just these three rows and no preference, defaultAccount picks the first by its fourth
 * rule, as no name matches the banks sought before.
 */
export const PRESET_ACCOUNTS: AccountRow[] = [
  { id: 'm-acc-wx', name: '微信', type: 'WECHAT', group_type: 'VIRTUAL', current_balance: 0 },
  { id: 'm-acc-ali', name: '支付宝', type: 'ALIPAY', group_type: 'VIRTUAL', current_balance: 0 },
  { id: 'm-acc-cash', name: '现金', type: 'CASH', group_type: 'CASH', current_balance: 0 },
]

/** The presets' own ids never enter a book: each book has copies with ids of its own. */
export const PRESET_IDS: ReadonlySet<string> = new Set(
  [...PRESET_EXPENSE_CATEGORIES, ...PRESET_INCOME_CATEGORIES, ...PRESET_ACCOUNTS].map(({ id }) => id),
)
