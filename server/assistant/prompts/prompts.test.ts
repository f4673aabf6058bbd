import { expect, test } from 'vitest'
import { DEFAULT_AI_QUICK_CHIPS } from '@/ledger/assistant/default-prompts'
import { bookWith } from '../../testing/book-with'
import { startHousehold } from '../../testing/household'
import { suggestChips } from './quick-chips'
import { templateValues } from './template-values'

const TODAY = '2027-01-17'

test('suggestions are about the book, six at a time, round and round', () => {
  const { database, book } = bookWith('CNY', [
    ['2026-12-01', '餐饮', '25', '午饭', { tags: ['出差'] }],
    ['2026-12-02', '餐饮', '25', '午饭', { tags: ['出差', '报销'] }],
    ['2026-12-03', '交通', '24', '打车'],
    // No expense, and no income either.
    ['2027-01-02', '', '5000', '', { type: 'TRANSFER', business_kind: 'TRANSFER_OUT' }],
  ])
  const values = templateValues(database, book, TODAY)
  const labels = (page: number) =>
    suggestChips(DEFAULT_AI_QUICK_CHIPS, values, page).map(({ label }) => label)
  expect([...labels(0), ...labels(1)]).toEqual([
    '1月收支分析',
    '2026-12 最近账期',
    '本月与上月',
    '1月同比对比',
    '餐饮花费',
    '#出差',
    '本月财务体检',
    '自然语言记账示例',
    ...labels(0).slice(0, 4),
  ])
  expect(labels(4)).toEqual(labels(0))
  expect(suggestChips(DEFAULT_AI_QUICK_CHIPS, values, 0)[3]!.prompt).toContain('2026-01')
})

test('an empty book suggests what it can answer', () => {
  const { database, book } = bookWith('JPY', [])
  const chips = suggestChips(DEFAULT_AI_QUICK_CHIPS, templateValues(database, book, TODAY), 0)
  expect(chips).toHaveLength(6)
  expect(JSON.stringify(chips)).not.toMatch(/undefined|\{\{/)
})

test('each person says how they want to be answered', async () => {
  const household = await startHousehold()
  const [person, other] = [await household.register(), await household.register()]
  const path = '/api/v1/ai/assistant-settings'
  const changed = await person.put(path, { custom_prompt: ' 先给结论 ' })
  expect(changed.body).toMatchObject({
    custom_prompt: '先给结论',
    using_system_default: false,
    has_model: false,
  })
  expect((await other.get(path)).body).toMatchObject({ custom_prompt: '', using_system_default: true })
  for (const wrong of ['长'.repeat(2001), 'a\0b']) {
    const { status, body } = await person.put(path, { custom_prompt: wrong })
    expect([status, body.detail]).toEqual([422, '提示词最多 2000 字'])
  }
  expect((await person.put(path, { custom_prompt: '' })).body.using_system_default).toBe(true)
  expect((await person.get('/api/v1/ai/quota')).body).toEqual({ balance_points: 100_000 })
})
