import { finishInSlices, type SlicedWork } from '@/base/slices'

const PART = 2 ** 20

/** A long text as the bytes of a file. Handed over in one piece, it would hold up the page. */
export const textToFile = (text: string): Promise<Blob> => finishInSlices(inParts(text))

function* inParts(text: string): SlicedWork<Blob> {
  const parts: Blob[] = []
  for (let from = 0; from < text.length;) {
    const to = from + PART
    // The two halves of one character stay together.
    const end = isFirstHalf(text.charCodeAt(to - 1)) ? to + 1 : to
    parts.push(new Blob([text.slice(from, end)]))
    from = end
    yield
  }
  return new Blob(parts, { type: 'application/json' })
}

const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00
