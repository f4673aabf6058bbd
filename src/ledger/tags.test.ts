import { expect, test } from 'vitest'
import { mergeTagPatch, normalizeTags, toggleTag } from './tags'

test('tags are trimmed, lose their # and appear once', () => {
  expect(normalizeTags([' ##旅行', '旅行 ', 'cafe\u0301', 'café'])).toEqual(['旅行', 'café'])
  expect(normalizeTags(null)).toEqual([])
  expect(normalizeTags(['🧧'.repeat(50)])).toHaveLength(1)
})

test.each([
  [Array(6).fill('旅行'), '每笔最多 5 个文字标签'],
  ['旅行', '每笔最多 5 个文字标签'],
  [[1], '标签必须为文字'],
  [['字'.repeat(51)], '标签需为 1–50 个字符，不能包含控制字符'],
  [['a\tb'], '标签需为 1–50 个字符，不能包含控制字符'],
  [[' # '], '标签需为 1–50 个字符，不能包含控制字符'],
])('%j is refused: %s', (tags, message) => {
  expect(() => normalizeTags(tags)).toThrow(message)
})

const former = { tag: 'a', tags: ['a', 'b', 'c'] }

test.each([
  [{ tag: 'x' }, former, { tag: 'x', tags: ['x', 'b', 'c'] }],
  [{ tag: 'x', tags: ['a', 'b', 'c'] }, former, { tag: 'x', tags: ['x', 'b', 'c'] }],
  [{ tag: 'c' }, former, { tag: 'c', tags: ['c', 'b'] }],
  [{ tag: 'x', tags: ['b', 'c'] }, former, { tag: 'b', tags: ['b', 'c'] }],
  [{ tags: [] }, former, { tag: null, tags: [] }],
  [{ tag: 'x' }, { tag: 'a' }, { tag: 'x', tags: ['x'] }],
  [{ tag: 'x' }, undefined, { tag: 'x', tags: ['x'] }],
  [{}, former, {}],
])('the change %j of %j leads to %j', (patch, previous, result) => {
  expect(mergeTagPatch(patch, previous)).toEqual(result)
})

test('a tag is switched on and off', () => {
  expect(toggleTag(['a', 'b'], 'a')).toEqual(['b'])
  expect(toggleTag(['a'], '#b')).toEqual(['a', 'b'])
  expect(() => toggleTag(['a', 'b', 'c', 'd', 'e'], 'f')).toThrow('每笔最多 5 个文字标签')
})
