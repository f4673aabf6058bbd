import type { ScheduledPlan } from '@/protocol/scheduled-plans'

export const CYCLES = [
  { value: 'MONTHLY', text: '每月一次' },
  { value: 'WEEKLY', text: '每周一次' },
  { value: 'DAILY', text: '每日一次' },
]

export const WEEKDAYS = [...'一二三四五六日'].map((name, index) => ({
  value: String(index + 1),
  text: `每周${name}`,
}))

/** When the plan books, in a few words. */
export function cycleLabel({ cycle, dayOfCycle }: ScheduledPlan): string {
  if (cycle === 'MONTHLY') return `每月 ${dayOfCycle} 日`
  if (cycle !== 'WEEKLY') return '每日'
  const weekday = WEEKDAYS.find(({ value }) => value === String(dayOfCycle)) ?? WEEKDAYS[0]!
  return weekday.text
}
