import { expect, test } from 'vitest'
import { DEFAULT_AI_QUICK_CHIPS, DEFAULT_AI_SYSTEM_PROMPT, fillTemplate } from './default-prompts'
import { costOfTokens, marginOf, pointsAt, pointsForCost } from './pricing'
import { aiPromptSuggestions } from './prompt-suggestions'

test('in January the last month was in another year', () => {
  const [now, former] = aiPromptSuggestions(new Date(2025, 0, 15))
  expect(now!.prompt).toContain('2025-01')
  expect(former).toMatchObject({ label: '上月收支', prompt: '请分析 2024-12 的收入、支出和结余。' })
})

test('a chip whose value the book lacks is left out', () => {
  const values = { current_month: '3', latest_period: '2027-02', top_tag: '出差' }
  expect(DEFAULT_AI_QUICK_CHIPS.flatMap(({ label }) => fillTemplate(label, values) ?? [])).toEqual([
    '3月收支分析',
    '2027-02 最近账期',
    '本月与上月',
    '3月同比对比',
    '#出差',
    '本月财务体检',
    '自然语言记账示例',
  ])
  expect(DEFAULT_AI_SYSTEM_PROMPT.match(/\{\{\w+\}\}/g)).toHaveLength(4)
})

test.each([
  ['08:29:59', 0.51 + 4],
  ['08:30:00', 1.02 + 8],
  ['00:29:59', 1.02 + 8],
  ['00:30:00', 0.51 + 4],
])('at %s a million tokens in and out cost %s yuan', (time, yuan) => {
  const moment = new Date(`2027-03-17T${time}+08:00`)
  const million = { input_tokens: 1_000_000, output_tokens: 1_000_000 }
  expect(costOfTokens(million, moment)).toBeCloseTo(yuan)
})

test('a begun point counts whole', () => {
  expect([0, 0.0001, 0.00010001, 0.0003].map((yuan) => pointsForCost(yuan))).toEqual([0, 1, 2, 3])
})

test.each([
  [2000, 400],
  [5000, 100],
  [10_000, 0],
  [20_000, -50],
  [3000, 233.3],
  [7000, 42.9],
  [100, 9900],
  [0, undefined],
])('%i points for a yuan mean a margin of %s percent', (points, margin) => {
  expect(marginOf(points)).toBe(margin)
})

test.each([
  [50, 6667],
  [1000, 909],
  [0, 10_000],
  [-50, 20_000],
  [-100, undefined],
])('a margin of %i percent takes %s points for a yuan', (margin, points) => {
  expect(pointsAt(margin)).toBe(points)
})
