import type { TransactionRow } from '@/ledger/types'
import { isExpense, type ExpenseCategoryShare } from './expense-shares'

export interface PersonaBadge {
  emoji: string
  label: string
  bg: string
  color: string
}

export interface Spending {
  isYear: boolean
  records: TransactionRow[]
  shares: ExpenseCategoryShare[]
  totalExpense: number
  totalIncome: number
}

interface Habits {
  isYear: boolean
  net: number
  largest: string
  expenses: number
  /** How many expenses went into categories whose names hold one of the words. */
  count: (words: string[]) => number
  /** How much of all that was spent, in percent. */
  share: (words: string[]) => number
}

const MOST_BADGES = 5

const COFFEE = ['咖啡', '饮品', '奶茶']
const DINING = ['餐', '食', '外卖']
const SHOPPING = ['购物', '网购']
const TRANSPORT = ['交通', '出行', '打车']
const HEALTH = ['运动', '健身', '健康']
const LEARNING = ['教育', '书', '学习', '课程']
const FUN = ['娱乐', '游戏', '影', '音乐']

const BADGES: [
  emoji: string,
  label: string,
  bg: string,
  color: string,
  isEarned: (habits: Habits) => boolean,
][] = [
  ['🍜', '干饭达人', '#FEF3C7', '#92400E', ({ share }) => share(DINING) >= 30],
  ['☕', '咖啡星人', '#DBEAFE', '#1E40AF', ({ count, isYear }) => count(COFFEE) >= (isYear ? 60 : 5)],
  ['💰', '月光终结者', '#D1FAE5', '#065F46', ({ net }) => net > 0],
  ['💸', '月光族预警', '#FFF1F2', '#9F1239', ({ net }) => net < 0],
  ['🏠', '居家理财师', '#EDE9FE', '#5B21B6', ({ largest }) => largest.includes('房')],
  [
    '🛒',
    '剁手小能手',
    '#FFF1F2',
    '#9F1239',
    ({ count, share, isYear }) => count([...SHOPPING, '淘宝']) >= (isYear ? 36 : 3) && share(SHOPPING) >= 15,
  ],
  ['🚗', '出行达人', '#F0F9FF', '#0369A1', ({ share }) => share(TRANSPORT) >= 20],
  ['🏋️', '健康先锋', '#ECFDF5', '#047857', ({ count, isYear }) => count(HEALTH) >= (isYear ? 24 : 2)],
  ['📚', '知识投资者', '#FEF3C7', '#92400E', ({ count, isYear }) => count(LEARNING) >= (isYear ? 12 : 2)],
  ['🎮', '快乐玩家', '#EDE9FE', '#5B21B6', ({ count, isYear }) => count(FUN) >= (isYear ? 18 : 3)],
  ['🏆', '年度存钱特种兵', '#FFFBEB', '#B45309', ({ net, isYear }) => isYear && net > 0],
  ['✨', '自律理财大师', '#F0FDF4', '#166534', ({ expenses, isYear }) => isYear && expenses >= 50],
]

/** What the spending of a month or a year says about a person, in a few friendly words. */
export function personaBadges({
  records,
  shares,
  totalExpense,
  totalIncome,
  isYear,
}: Spending): PersonaBadge[] {
  if (!shares.length && !totalExpense) return []
  const expenses = records.filter(isExpense)
  const habits: Habits = {
    isYear,
    net: totalIncome - totalExpense,
    largest: shares[0]?.name ?? '',
    expenses: expenses.length,
    count: (words) => expenses.filter(({ category_name }) => holdsOne(category_name ?? '', words)).length,
    share: (words) => {
      const parts = shares.filter(({ name }) => holdsOne(name, words))
      // Each part has one decimal, and so has their sum.
      return Math.round(parts.reduce((sum, { percent }) => sum + percent * 10, 0)) / 10
    },
  }
  return BADGES.filter(([, , , , isEarned]) => isEarned(habits))
    .slice(0, MOST_BADGES)
    .map(([emoji, label, bg, color]) => ({ emoji, label, bg, color }))
}

const holdsOne = (name: string, words: string[]) => words.some((word) => name.includes(word))
