export interface StreamEvent {
  name: string
  /** As JSON. */
  data: string
}

/** Puts an event stream together: each piece of it, as it arrives, gives the events that are whole now. */
export function createEventReader() {
  const decoder = new TextDecoder()
  let unfinished = ''

  return (piece: Uint8Array): StreamEvent[] => {
    const text = unfinished + decoder.decode(piece, { stream: true })
    const blocks = text.replaceAll('\r\n', '\n').split('\n\n')
    unfinished = blocks.pop()!
    return blocks.flatMap(readBlock)
  }
}

function readBlock(block: string): StreamEvent[] {
  const lines = block.split('\n')
  const valuesOf = (field: string) =>
    lines.filter((line) => line.startsWith(field)).map((line) => line.slice(field.length).trimStart())
  const data = valuesOf('data:')
  return data.length ? [{ name: valuesOf('event:')[0] ?? '', data: data.join('\n') }] : []
}
