/*
 * Turns the text of an answer into HTML: `renderChatMarkdown` trims the lines and hands them to
 * `readMarkdown` with two lists. `PARTS` draws tables and headings from whole lines, and `MARKS`
 * handles what remains, in order.
 */
import { escapeHtml } from '@/ui/escape-html'
import { BOLD, BULLET, readMarkdown, type Mark, type Part } from '@/ui/simple-markdown'

// A model may have written the answer: it has no links and no pictures.

const PARTS: Part[] = [
  [/^\|(?:.*\|)?(?:\n\|(?:.*\|)?)*$/gm, drawTable],
  [
    /^## (.*)$/gm,
    (_, title = '') => `<h3 class="mt-2 text-lg first:mt-0 font-bold">${escapeHtml(title)}</h3>`,
  ],
  [/^### (.*)$/gm, (_, title = '') => `<h4 class="font-bold">${escapeHtml(title)}</h4>`],
]

/**
 * The order matters. Bold comes after paragraphs, or a line starting with it would begin with a
 * tag and get no paragraph. Line breaks go last, because the patterns before them work by line.
 */
const MARKS: Mark[] = [
  BULLET,
  // What is drawn already begins with a tag or a placeholder.
  [/^([^<\0\n].*)$/gm, '<p>$1</p>'],
  BOLD,
  [/^$/gm, '<div class="h-2"></div>'],
  [/\n/g, ''],
]

/** Draws the few marks that answers are written in. */
export function renderChatMarkdown(text?: string): string {
  if (!text) return ''
  const lines = text.split('\n').map((line) => line.trim())
  return readMarkdown(lines.join('\n'), PARTS, MARKS)
}

/**
 * A lone `|` has no cells and is dropped. The first row left is the header unless it is a
 * separator.
 */
function drawTable(text: string): string {
  const table = text
    .split('\n')
    .map(cellsOf)
    .filter((cells) => cells.length)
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

/**
 * A row of empty cells counts as a separator, too.
 */
const isSeparator = (cells: string[]) => cells.every((cell) => !cell.replace(/[-:\s]/g, ''))

const drawHeading = (cell: string) => `<th class="px-2 py-1">${escapeHtml(cell)}</th>`

function drawCell(cell: string): string {
  // A gain goes first: a cell with both signs is drawn as a gain.
  const isGain = cell.includes('+¥') || cell.startsWith('+')
  const isLoss = cell.includes('-¥') || cell.startsWith('-')
  const look = [
    'px-2 py-1',
    /[¥\d]/.test(cell) && 'tabular-nums',
    isGain ? 'font-bold text-gain' : isLoss && 'font-bold text-rose',
  ]
  return `<td class="${look.filter(Boolean).join(' ')}">${readMarkdown(cell, [], [BOLD])}</td>`
}
