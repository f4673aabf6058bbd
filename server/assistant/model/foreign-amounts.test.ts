/*
 * Checks, with only ¥268.00 told, that unknown amounts come back as written and that texts of
 * 300,000 characters are coped with.
 */
import { expect, test } from 'vitest'
import { foreignAmounts } from './foreign-amounts'

test.each([
  ['花了 268 元，下个月控制在¥1,200.50以内', ['¥1,200.50']],
  ['房租,3 万元;3000元', ['3 万元', '3000元']],
  [`1${' '.repeat(300_000)}元`, []],
  [`共${'1'.repeat(300_000)}`, []],
])('an answer is searched for amounts that nobody told (%#)', (answer, foreign) => {
  expect(foreignAmounts(answer, [{ role: 'tool', tool_call_id: '', content: '支出 ¥268.00' }])).toEqual(
    foreign,
  )
})
