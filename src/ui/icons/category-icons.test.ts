/*
 * Pins down which glyph and tone a category gets from its key and name, and which phrase describes
 * it. The rows cover the fallbacks in turn: key, known name, word within a name, characters, and
 * at last a tone computed from the text.
 */
import { expect, test } from 'vitest'
import { CATEGORY_GLYPHS, type GlyphName } from './category-glyphs'
import { CATEGORY_ICON_CATALOG, describeCategoryStyle, resolveCategoryIcon } from './category-icons'

// "哈" matches nothing, so its character code 21704 decides: modulo 6 it leaves 2, the third tone,
// mint. With neither key nor name the result is amber.
test.each<[iconKey: string | undefined, name: string | undefined, glyph: GlyphName, tone: string]>([
  ['tobacco', '任意名称', 'socialdinner', 'slate'],
  ['travel', '旅行', 'travel', 'blue'],
  ['', '旅行', 'travel', 'blue'],
  ['', '日用', 'daily', 'pink'],
  ['', '如家酒店', 'drinks', 'amber'],
  ['', '微信转账', 'daily', 'pink'],
  ['', '周末K歌', 'ktv', 'violet'],
  ['', ' Taxi ', 'taxi', 'blue'],
  ['unknown', '餐饮', 'food', 'amber'],
  ['', '深夜食堂', 'nightfood', 'amber'],
  ['', 'Metro', 'technology', 'blue'],
  ['', '余款付款码', 'daily', 'pink'],
  ['', '骑行', 'taxi', 'blue'],
  ['', 'xyz', 'generic', 'violet'],
  ['', '哈', 'generic', 'mint'],
  ['', '', 'generic', 'amber'],
  [undefined, undefined, 'generic', 'amber'],
])('the icon key "%s" with the name "%s" gives %s in %s', (iconKey, name, glyph, tone) => {
  const style = resolveCategoryIcon(iconKey, name)
  expect(style.tone).toBe(tone)
  expect(style.icon).toBe(CATEGORY_GLYPHS[glyph])
})

test('every icon that can be chosen is found again by its key', () => {
  for (const { key, icon, tone } of CATEGORY_ICON_CATALOG.flatMap((group) => group.icons)) {
    // The unrelated name shows that a key from the catalogue wins over the name.
    expect(resolveCategoryIcon(key, '别的名字')).toMatchObject({ icon, tone })
  }
})

test.each([
  ['月总支出', '', '月度汇总 + 消费大盘'],
  ['家里', ' Food ', '餐具美食 + 舌尖烟火'],
  ['我的AIoT', '', 'AIoT智能 + 智联生活'],
  ['别的', '', '精致分类 · 心中有数'],
])('"%s" with the icon key "%s" is described as %s', (name, iconKey, phrase) => {
  expect(describeCategoryStyle(name, iconKey)).toBe(phrase)
})
