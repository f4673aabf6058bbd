/*
 * Puts the rendered text into a real element and judges what the browser makes of it, since only
 * parsing shows which elements and attributes have come about. One table holds texts with the
 * markup they should give, the other texts that bring markup of their own or nest marks inside
 * addresses and names.
 */
import { expect, test } from 'vitest'
import { renderSimpleMarkdown } from './simple-markdown'

/** What a browser makes of it: its elements, each with its attributes but the look, and the text between them. */
function render(text: string): string {
  const page = document.createElement('div')
  page.innerHTML = renderSimpleMarkdown(text)
  for (const element of page.querySelectorAll('*')) {
    for (const name of ['class', 'loading', 'target', 'rel']) element.removeAttribute(name)
  }
  return page.innerHTML
}

// A heading comes out one level lower than written, and a line break between blocks becomes a br.
// A star at the start of a line makes a list item, unless a second star closes it as emphasis. A
// path without a host gets the origin of the page.
test.each([
  ['', ''],
  ['**重要** 和 *轻* 和 `1 < 2`', '<strong>重要</strong> 和 <em>轻</em> 和 <code>1 &lt; 2</code>'],
  ['# 一\n## 二\n### 三', '<h2>一</h2><br><h3>二</h3><br><h4>三</h4>'],
  ['> 引用', '<blockquote>引用</blockquote>'],
  ['- 甲\r\n* 乙', '<div><span>•</span><span>甲</span></div><br><div><span>•</span><span>乙</span></div>'],
  ['* 甲*乙', '<em> 甲</em>乙'],
  ['[去看看](https://a.cn/?x=1&y=2)', '<a href="https://a.cn/?x=1&amp;y=2">去看看</a>'],
  ['[记一笔](coinquill://record)', '<a href="coinquill://record">记一笔</a>'],
  ['![猫](/api/cat.png)', `<img src="${location.origin}/api/cat.png" alt="猫">`],
  [
    '[看 ![猫](https://a.cn/c.png)](https://a.cn)',
    '<a href="https://a.cn">看 <img src="https://a.cn/c.png" alt="猫"></a>',
  ],
])('%j is read as it is meant', (text, html) => expect(render(text)).toBe(html))

test.each([
  ['a tag', '<img src=x onerror=alert(1)>'],
  ['a script in a link', '[x](javascript:alert(1))'],
  ['a script in a picture', '![x](javascript:alert(1))'],
  ['a quote in an address', '[x](https://e/"onmouseover="alert(1))'],
  ['a quote in the name of a picture', '![x" onerror="alert(1)](https://e/a.png)'],
  ['a picture in an address', '[x](https://![a](https://e/onmouseover=alert(1)))'],
  ['a picture in the name of a picture', '![![a](https://e/onerror=alert(1))](https://e/b.png)'],
  ['a placeholder', '\0MD0\0 \u00000\0 [x](https://e/\u00000\0onclick=alert(1)) ![a](https://e/a.png)'],
  ['a link in a link', '[[x](https://e/onclick=alert(1))](https://e/b)'],
  ['marks in an address', '[x](https://e/**a**`b`) **[x](https://e/*"*)**'],
])('%s gets no markup of its own into the page', (_what, text) => {
  const page = document.createElement('div')
  page.innerHTML = renderSimpleMarkdown(text)
  // A text that yields no element passes as well: it has stayed mere text.
  for (const element of page.querySelectorAll('*')) {
    expect(['A', 'IMG', 'STRONG', 'EM', 'CODE']).toContain(element.tagName)
    for (const { name, value } of element.attributes) {
      // An img is allowed as an element, so a handler such as onerror has to be caught here by its
      // name.
      expect(['href', 'src', 'alt', 'class', 'loading', 'target', 'rel']).toContain(name)
      // Refuses javascript: addresses, and also angle brackets and null characters left over
      // inside an address.
      if (['href', 'src'].includes(name)) expect(value).toMatch(/^https:\/\/[^<>\0]+$/)
    }
  }
})
