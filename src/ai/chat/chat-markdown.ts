import { escapeHtml } from '@/ui/escape-html'

/** Draws the few marks that answers are written in. No tag and no attribute comes from the text itself. */
export function renderChatMarkdown(text?: string): string {
  if (!text) return ''
  const parts: string[] = []
  let rows: string[] = []

  function endTable() {
    if (rows.length) parts.push(drawTable(rows))
    rows = []
  }

  for (const line of text.split('\n').map((written) => written.trim())) {
    if (line.startsWith('|') && line.endsWith('|')) {
      rows.push(line)
      continue
    }
    endTable()
    parts.push(drawLine(line))
  }
  endTable()
  return parts.join('')
}

function drawLine(line: string): string {
  if (!line) return '<div class="h-2"></div>'
  if (line.startsWith('## '))
    return `<h3 class="mt-2 text-lg first:mt-0 font-bold">${escapeHtml(line.slice(3))}</h3>`
  if (line.startsWith('### ')) return `<h4 class="font-bold">${escapeHtml(line.slice(4))}</h4>`
  if (/^[-*] /.test(line)) {
    return `<div class="flex gap-2"><span class="text-brand">•</span><span class="min-w-0">${withBold(line.slice(2))}</span></div>`
  }
  return `<p>${withBold(line)}</p>`
}

const withBold = (text: string) => escapeHtml(text).replace(/\*\*(.+?)\*\*/g, '<strong>$1</strong>')

function drawTable(rows: string[]): string {
  const table = rows.map(cellsOf).filter((cells) => cells.length)
  const header = table[0] && !isSeparator(table[0]) ? table.shift()! : []
  const body = table.filter((cells) => !isSeparator(cells))
  const drawn = [header.map(drawHeading), ...body.map((cells) => cells.map(drawCell))]
    .filter((cells) => cells.length)
    .map((cells) => `<tr class="border-hairline not-last:border-b">${cells.join('')}</tr>`)
  return `<div class="my-1 overflow-x-auto"><table class="text-left text-sm whitespace-nowrap">${drawn.join('')}</table></div>`
}

const cellsOf = (row: string) =>
  row
    .split('|')
    .slice(1, -1)
    .map((cell) => cell.trim())

const isSeparator = (cells: string[]) => cells.every((cell) => !cell.replace(/[-:\s]/g, ''))

const drawHeading = (cell: string) => `<th class="px-2 py-1">${escapeHtml(cell)}</th>`

function drawCell(cell: string): string {
  const isGain = cell.includes('+¥') || cell.startsWith('+')
  const isLoss = cell.includes('-¥') || cell.startsWith('-')
  const look = [
    'px-2 py-1',
    /[¥\d]/.test(cell) && 'tabular-nums',
    isGain ? 'font-bold text-gain' : isLoss && 'font-bold text-rose-700',
  ]
  return `<td class="${look.filter(Boolean).join(' ')}">${withBold(cell)}</td>`
}
