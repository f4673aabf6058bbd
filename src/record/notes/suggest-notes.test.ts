/*
 * Checks how past notes, presets by category name and quick tags are merged into one list of
 * suggestions, with the clock held still because the rank of a note depends on its age. Most rows
 * are handed over directly, so no ledger is needed.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { deviceDate } from '@/ledger/calendar'
import { FALLBACK_QUICK_TAGS } from '@/ledger/tag-presets'
import { notesKeywordPresets, suggestNotes } from './suggest-notes'

const DAY = 24 * 60 * 60 * 1000

beforeAll(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 20) })
})
afterAll(() => vi.useRealTimers())

const record = (notes: string, age: number, others = {}) => ({
  notes,
  category_name: '我的分类',
  trans_date: deviceDate(new Date(Date.now() - age * DAY)),
  trans_time: '08:00',
  ...others,
})
const suggest = (...records: ReturnType<typeof record>[]) => suggestNotes('我的分类', 'c1', records)

test('notes used often and lately come first, quick tags last', () => {
  // Eight uses at 60 days weigh 8 × 0.05 = 0.4, while three within a week weigh 9. 昨天 and 前天 have
  // 3 each, and the later one wins.
  const longAgo = Array.from({ length: 8 }, () => record('旧习惯', 60))
  const lately = [record('新习惯', 1), record('新习惯', 3), record('新习惯', 6)]
  expect(suggest(...longAgo, record('前天', 2), record('昨天', 1), ...lately)).toEqual([
    '新习惯',
    '昨天',
    '前天',
    '旧习惯',
    ...FALLBACK_QUICK_TAGS,
  ])
})

test('only short notes of this category are learnt', () => {
  // Twenty characters are the longest that is learnt; one more and the note is skipped.
  const twenty = '二'.repeat(20)
  expect(
    suggest(
      record(twenty, 1),
      record(`${twenty}一`, 1),
      record('  ', 2, { raw_notes: '#聚餐 原始备注 ' }),
      record('', 2, { raw_notes: '#聚餐' }),
      record('房租 (定时计划执行)', 2),
      record('别处', 1, { category_name: '别的' }),
      record('改过名', 3, { category_name: '别的', category_id: 'c1' }),
    ),
  ).toEqual([twenty, '原始备注', '房租', '改过名', ...FALLBACK_QUICK_TAGS])
})

test('the phrases of the category follow, without repeats and fifteen in all', () => {
  // The six learnt notes tie in score and time, so the stable sort keeps their order: 午餐 stands at
  // index 5 and the presets start at 6.
  const past = Array.from({ length: 5 }, (_, index) =>
    record(`自己的${index}`, 1, { category_name: '早餐外卖' }),
  )
  const suggestions = suggestNotes('早餐外卖', '', [
    ...past,
    record('午餐', 1, { category_name: '早餐外卖' }),
  ])
  expect(suggestions).toHaveLength(15)
  expect(suggestions.slice(5, 9)).toEqual(['午餐', '早餐', '晚餐', '奶茶'])
  expect(suggestNotes('', '')).toEqual([])
})

test.each([
  ['日用百货', '日用'],
  [' 运动 ', '运动'],
  ['汽车保险', '汽车'],
  ['少儿学平险', '保险'],
  ['人情往来', '礼金'],
  ['AIoT设备', 'Alot'],
])('%s is offered the phrases of %s', (name, category) => {
  expect(notesKeywordPresets(name)).toEqual(notesKeywordPresets(category))
  expect(notesKeywordPresets(name)).not.toEqual([])
})

// Looked up in a plain object, "constructor" would find an inherited member.
test.each(['', '随便', 'constructor'])('"%s" has no phrases', (name) => {
  expect(notesKeywordPresets(name)).toEqual([])
})
