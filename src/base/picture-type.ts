/** Unpacked, each point of a picture takes some bytes. One with more of them is neither kept nor read. */
export const MOST_POINTS = 25_000_000

/** How each kind of picture that the server takes begins, in hexadecimal. */
const SIGNATURES: [mediaType: string, start: RegExp][] = [
  ['image/jpeg', /^ffd8ff/],
  ['image/png', /^89504e470d0a1a0a/],
  ['image/gif', /^474946383[79]61/],
  ['image/webp', /^52494646.{8}57454250/],
]

/** The kind of a picture by its first bytes, whatever its name says. */
export function pictureType(content: Uint8Array): string | undefined {
  const start = Array.from(content.subarray(0, 12), (byte) => byte.toString(16).padStart(2, '0')).join('')
  return SIGNATURES.find(([, signature]) => signature.test(start))?.[0]
}
