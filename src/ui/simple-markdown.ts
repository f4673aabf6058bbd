import { resolveServerUrl } from '@/link/requests/addresses'
import { escapeHtml } from './escape-html'

const IMAGE = /!\[([^\]\n]*)\]\(((?:https?:\/\/|\/api\/)[^\s)]+)\)/g
// A finished part stands in the text as a placeholder. In an address its markup would end the attribute.
const LINK = /\[([^\]\n]*)\]\(((?:https?|coinquill):\/\/[^\s)\0]+)\)/g
const PLACEHOLDER = /\0(\d+)\0/g

/** The rules for text that is escaped already, in their order. */
const MARKS: [mark: RegExp, html: string][] = [
  [/\*\*(.+?)\*\*/g, '<strong>$1</strong>'],
  [/\*(.+?)\*/g, '<em>$1</em>'],
  [/`([^`\n]+)`/g, '<code class="rounded bg-ground px-1">$1</code>'],
  [/^### (.*)$/gm, '<h4 class="font-bold">$1</h4>'],
  [/^## (.*)$/gm, '<h3 class="text-base font-bold">$1</h3>'],
  [/^# (.*)$/gm, '<h2 class="text-lg font-bold">$1</h2>'],
  [/^&gt; (.*)$/gm, '<blockquote class="border-l-2 border-hairline pl-3 text-muted">$1</blockquote>'],
  [/^[-*] (.*)$/gm, '<div class="flex gap-2"><span>•</span><span>$1</span></div>'],
]

/** Turns the small markdown of notices into HTML, in which no tag and no attribute comes from the text itself. */
export function renderSimpleMarkdown(text: string): string {
  const parts: string[] = []
  const setAside = (html: string) => `\0${parts.push(html) - 1}\0`

  const marked = text
    .replaceAll('\0', '')
    .replaceAll('\r\n', '\n')
    .replace(IMAGE, (_, alt, url) => setAside(image(alt, resolveServerUrl(url))))
    .replace(LINK, (_, label, url) => setAside(link(label, url)))
  const html = MARKS.reduce((written, [mark, tag]) => written.replace(mark, tag), escapeHtml(marked))
  return restore(html.replaceAll('\n', '<br/>'), parts)
}

const image = (alt: string, address: string) =>
  /^https?:\/\//i.test(address)
    ? `<img src="${escapeHtml(address)}" alt="${escapeHtml(alt)}" loading="lazy" class="my-2 max-w-full rounded-tile border border-hairline">`
    : escapeHtml(alt)

const link = (label: string, address: string) =>
  `<a href="${escapeHtml(address)}" target="_blank" rel="noopener noreferrer" class="font-bold text-brand underline">${escapeHtml(label)}</a>`

/** An image can stand within the text of a link. */
const restore = (html: string, parts: string[]): string =>
  html.replace(PLACEHOLDER, (_, index) => restore(parts[index] ?? '', parts))
