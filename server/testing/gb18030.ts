/** Writes a text as old Chinese spreadsheets do. */
export function inGb18030(text: string) {
  const decoder = new TextDecoder('gb18030')
  const codes = new Map<string, [number, number]>()
  for (let first = 0x81; first <= 0xfe; first++) {
    for (let second = 0x40; second <= 0xfe; second++) {
      codes.set(decoder.decode(Uint8Array.of(first, second)), [first, second])
    }
  }
  return Buffer.from([...text].flatMap((sign) => codes.get(sign) ?? sign.charCodeAt(0)))
}
