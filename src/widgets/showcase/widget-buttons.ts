import { announce } from '@/platform/events'

// The buttons ask of the application what those on a phone's home screen do.

export const recordExpense = (category?: string) => announce('app:open_keypad', { type: 'EXPENSE', category })
export const recordIncome = () => announce('app:open_keypad', { type: 'INCOME' })
export const showTab = (tab: 'detail' | 'chart') => announce('app:switch_tab', tab)
export const startFromTemplate = (name: string) => announce('app:quick_template', { name })
