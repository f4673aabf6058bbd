/** A text in a picture, and where it stands there, in pixels. */
export interface Piece {
  text: string
  left: number
  right: number
  top: number
  bottom: number
  /** How sure the reader is of its last word, in percent. */
  confidence: number
}

interface Box {
  bbox: { x0: number; y0: number; x1: number; y1: number }
}

interface Line extends Box {
  words: (Box & Pick<Piece, 'text' | 'confidence'>)[]
}

/** What the reader is no surer of, in percent, is the edge of the paper or the table under it. */
const DIRT = 30

/** A line on a photo, without what surrounds the paper. */
export function withoutDirt(line: Line): Line {
  const texts = line.words.filter(({ text, confidence }) => confidence > DIRT || /\d/.test(text))
  const [first, last] = [texts[0], texts.at(-1)].map((word) => line.words.indexOf(word!))
  return { ...line, words: texts.length ? line.words.slice(first, last! + 1) : [] }
}

/** The words of a line as they belong together: what stands far apart are columns. */
export function piecesIn({ words, bbox: { y0: top, y1: bottom } }: Line): Piece[] {
  const pieces: Piece[] = []
  for (const { text, confidence, bbox } of words) {
    const piece = { text, left: bbox.x0, right: bbox.x1, top, bottom, confidence }
    const former = pieces.at(-1)
    if (former && piece.left - former.right < 1.5 * (bottom - top)) append(former, piece)
    else pieces.push(piece)
  }
  return pieces.map(tidy)
}

export const middleOf = ({ top, bottom }: Piece) => (top + bottom) / 2
export const heightOf = ({ top, bottom }: Piece) => bottom - top

/** Puts together what stands side by side, though it was taken for lines of their own. */
export function joinNeighbours(pieces: Piece[]): Piece[] {
  const joined: Piece[] = []
  for (const piece of [...pieces].sort((a, b) => a.left - b.left)) {
    const former = joined.filter((other) => isBeside(other, piece)).at(-1)
    if (former) append(former, piece)
    else joined.push({ ...piece })
  }
  return joined.map(tidy)
}

function append(piece: Piece, { text, right, confidence }: Piece) {
  piece.text += ` ${text}`
  piece.right = Math.max(piece.right, right)
  piece.confidence = confidence
}

const tidy = (piece: Piece): Piece => ({ ...piece, text: plainPieceText(piece.text) })

function isBeside(left: Piece, right: Piece): boolean {
  const [height, gap] = [heightOf(left), right.left - left.right]
  const isClose = gap > -height / 2 && gap < 2.5 * height
  return isAtLevel(left, right) && isClose && !isIcon(left, right) && !isAmountOf(left, right)
}

export const isAtLevel = (one: Piece, other: Piece) =>
  isWithin(middleOf(one), other) && isWithin(middleOf(other), one)

const isWithin = (middle: number, { top, bottom }: Piece) => middle > top && middle < bottom

/** Icons are taken for a character or two, much taller than the text beside them. */
const isIcon = (left: Piece, right: Piece) => left.text.length < 3 && heightOf(left) > 1.5 * heightOf(right)

/** A long name reaches up to its amount. */
const isAmountOf = (left: Piece, right: Piece) =>
  /\p{L}{2}/u.test(left.text) && /^[^\p{L}\d]{0,3}[\d,;:]+\.\d\d$/u.test(right.text)

/** One form for full-width signs, and no blanks inside names, times and amounts: 滴 滴 出 行 is 滴滴出行. */
const plainPieceText = (text: string) =>
  text
    .normalize('NFKC')
    .replace(/(?<=\p{Script=Han}|[-:()]) (?=\p{Script=Han}|[-:()])/gu, '')
    .replace(/(?<=\d) ?([.。]) ?(?=\d\d(?!\d))/g, '.')
    .replace(/(?<=\d) (?=[年月日])|(?<=[年月]) (?=\d)/g, '')
    .trim()
