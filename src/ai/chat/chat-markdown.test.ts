/*
 * Checks the HTML drawn for chat answers, first for text marks and then for tables. Both tests let
 * the DOM parse the result, so they compare what a browser would make of it.
 */
import { expect, test } from 'vitest'
import { renderChatMarkdown } from './chat-markdown'

/** What a browser makes of it, without the look. */
function render(text: string): string {
  // Parsing evens out the markup, and dropping the classes keeps changes of look from breaking
  // these cases.
  const page = document.createElement('div')
  page.innerHTML = renderChatMarkdown(text)
  for (const element of page.querySelectorAll('*')) element.removeAttribute('class')
  return page.innerHTML
}

test.each([
  ['', ''],
  ['**一** 和 **二**\r\n**三', '<p><strong>一</strong> 和 <strong>二</strong></p><p>**三</p>'],
  ['<b>x</b> & "y"', '<p>&lt;b&gt;x&lt;/b&gt; &amp; "y"</p>'],
  ['## 一\n### 二\n# 三\n#四', '<h3>一</h3><h4>二</h4><p># 三</p><p>#四</p>'],
  ['* **甲** 25', '<div><span>•</span><span><strong>甲</strong> 25</span></div>'],
  ['一\n\n二', '<p>一</p><div></div><p>二</p>'],
  ['![a](https://a.cn/a.png) [b](https://a.cn)', '<p>![a](https://a.cn/a.png) [b](https://a.cn)</p>'],
])('%j is drawn as it is meant', (text, html) => expect(render(text)).toBe(html))

// A separator in front means no header. A line between two tables splits them, so each has its
// own.
test.each([
  ['|项|额|\n|--|:-:|\n|饭|25|', 'TH 项, TH 额 / TD 饭, TD 25'],
  ['|项|额|\n|饭|25|', 'TH 项, TH 额 / TD 饭, TD 25'],
  ['|--|\n|饭|\n|', 'TD 饭'],
  ['|甲|\n中间\n|乙|', 'TH 甲 / TH 乙'],
])('the table %j has its header', (text, cells) => {
  const page = document.createElement('div')
  page.innerHTML = renderChatMarkdown(text)
  // Collects the rows of all tables in the text, joined by slashes.
  const rows = [...page.querySelectorAll('tr')].map(({ cells: row }) =>
    [...row].map(({ tagName, textContent }) => `${tagName} ${textContent}`).join(', '),
  )
  expect(rows.join(' / ')).toBe(cells)
})
