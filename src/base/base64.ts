import { Failure } from './failure'
import type { SlicedWork } from './slices'

/** A multiple of three bytes: their texts can be joined. */
const BYTES = 3 * 2 ** 14

/** Whole groups of four characters, which are three bytes each. */
const CHARACTERS = 2 ** 20

/** The text comes in pieces: a photo's is long. */
export function* encodeBase64(bytes: Uint8Array): Generator<string> {
  for (let from = 0; from < bytes.length; from += BYTES) {
    yield btoa(String.fromCharCode(...bytes.subarray(from, from + BYTES)))
  }
}

/**
 * Takes Base64 only as an encoder writes it: another text for the same bytes is the work of somebody else. `invalid` is
 * said of what is no Base64, `changed` of what no encoder would write.
 */
export function* decodeBase64(
  text: string,
  invalid: string,
  changed: string,
): SlicedWork<Uint8Array<ArrayBuffer>> {
  const padding = text.endsWith('==') ? 2 : Number(text.endsWith('='))
  const bytes = new Uint8Array(Math.floor(((text.length - padding) * 3) / 4))
  for (let from = 0; from < text.length; from += CHARACTERS) {
    const piece = text.slice(from, from + CHARACTERS)
    const isLast = from + CHARACTERS >= text.length
    if (!(isLast ? /^[A-Za-z0-9+/]*={0,2}$/ : /^[A-Za-z0-9+/]*$/).test(piece)) throw new Failure(invalid)
    const binary = decodePiece(piece, invalid)
    if (binary.length % 3 && btoa(binary) !== piece) throw new Failure(changed)
    const start = (from / 4) * 3
    for (let index = 0; index < binary.length; index++) bytes[start + index] = binary.charCodeAt(index)
    yield
  }
  return bytes
}

function decodePiece(text: string, invalid: string): string {
  try {
    return atob(text)
  } catch {
    throw new Failure(invalid)
  }
}

/** As it stands in addresses and keys: with other signs for `+` and `/`, and none at the end. */
export const base64UrlEncode = (bytes: Uint8Array) =>
  [...encodeBase64(bytes)].join('').replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')

export function base64UrlDecode(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text.replaceAll('-', '+').replaceAll('_', '/'))
  return Uint8Array.from(binary, (character) => character.charCodeAt(0))
}
