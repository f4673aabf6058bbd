/*
 * Checks which replies an answer offers for a tap.
 */
import { expect, test } from 'vitest'
import type { ItemProfit } from '@/protocol/assistant'
import { quickRepliesFor } from './quick-replies'

const cardWith = (...suggested_replies: string[]) => ({ suggested_replies }) as ItemProfit

// A card's own replies win. Of the four options, two name 2027-01 and become one reply, and 【别的】
// gives none.
test.each([
  ['需要您确认：【2027-01】', cardWith('就这个月'), ['就这个月']],
  ['花了 25 元。', cardWith(), []],
  [
    '需要您确认：【全历史累计】、【仅 2027-01】、【2027-01】还是【别的】？',
    undefined,
    ['请按全历史累计核算', '请聚焦 2027-01 核算'],
  ],
  ['【2027-01】花了 25 元。', undefined, []],
])('%s', (content, card_data, replies) => {
  expect(quickRepliesFor({ content, card_data })).toEqual(replies)
})
