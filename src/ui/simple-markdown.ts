import { resolveServerUrl } from '@/link/requests/addresses'
import { escapeHtml } from './escape-html'

/** Gives the HTML of a part of the text, escaped. No mark is read in it. */
export type Part = [part: RegExp, draw: (...found: string[]) => string]
/** Is read in text that is escaped already. */
export type Mark = [mark: RegExp, html: string]

const PLACEHOLDER = /\0(\d+)\0/g

/** Turns a text into HTML, in which no tag and no attribute comes from the text itself. */
export function readMarkdown(text: string, parts: Part[], marks: Mark[]): string {
  const drawn: string[] = []
  const setAside = (html: string) => `\0${drawn.push(html) - 1}\0`

  const rest = parts.reduce(
    (read, [part, draw]) => read.replace(part, (...found) => setAside(draw(...found))),
    text.replaceAll('\0', '').replaceAll('\r\n', '\n'),
  )
  const html = marks.reduce((read, [mark, tag]) => read.replace(mark, tag), escapeHtml(rest))
  return restore(html, drawn)
}

/** An image can stand within the text of a link. */
const restore = (html: string, drawn: string[]): string =>
  html.replace(PLACEHOLDER, (_, index) => restore(drawn[index] ?? '', drawn))

export const BOLD: Mark = [/\*\*(.+?)\*\*/g, '<strong>$1</strong>']
export const BULLET: Mark = [
  /^[-*] (.*)$/gm,
  '<div class="flex gap-2"><span class="text-brand">•</span><span class="min-w-0">$1</span></div>',
]

const IMAGE: Part = [
  /!\[([^\]\n]*)\]\(((?:https?:\/\/|\/api\/)[^\s)]+)\)/g,
  (_, alt = '', url = '') => image(alt, resolveServerUrl(url)),
]
const LINK: Part = [
  // A part that is drawn already would end the attribute.
  /\[([^\]\n]*)\]\(((?:https?|coinquill):\/\/[^\s)\0]+)\)/g,
  (_, label = '', address = '') =>
    `<a href="${escapeHtml(address)}" target="_blank" rel="noopener noreferrer" class="font-bold text-brand underline">${escapeHtml(label)}</a>`,
]

const image = (alt: string, address: string) =>
  /^https?:\/\//i.test(address)
    ? `<img src="${escapeHtml(address)}" alt="${escapeHtml(alt)}" loading="lazy" class="my-2 max-w-full rounded-tile border border-hairline">`
    : escapeHtml(alt)

const NOTICE_MARKS: Mark[] = [
  BOLD,
  [/\*(.+?)\*/g, '<em>$1</em>'],
  [/`([^`\n]+)`/g, '<code class="rounded bg-ground px-1">$1</code>'],
  [/^### (.*)$/gm, '<h4 class="font-bold">$1</h4>'],
  [/^## (.*)$/gm, '<h3 class="text-base font-bold">$1</h3>'],
  [/^# (.*)$/gm, '<h2 class="text-lg font-bold">$1</h2>'],
  [/^&gt; (.*)$/gm, '<blockquote class="border-l-2 border-hairline pl-3 text-muted">$1</blockquote>'],
  BULLET,
  [/\n/g, '<br/>'],
]

/** Draws a notice. */
export const renderSimpleMarkdown = (text: string) => readMarkdown(text, [IMAGE, LINK], NOTICE_MARKS)
