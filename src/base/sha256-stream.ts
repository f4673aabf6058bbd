/**
 * Computes SHA-256 over bytes that arrive in pieces of any size. `add` passes whole blocks to
 * `mix` straight from the input and gathers the rest until 64 bytes are there. `finish` sends the
 * padding through `add` too, then writes out the state. Each digest has its own state and buffers,
 * so several can run side by side. The primes up to 311 are exactly the 64 that the rounds need.
 */
const PRIMES = Array.from({ length: 310 }, (_, index) => index + 2).filter((number) => {
  for (let divisor = 2; divisor * divisor <= number; divisor++) if (number % divisor === 0) return false
  return true
})
/**
 * The first 32 bits after the point; `| 0` makes them a signed integer.
 */
const fractionBits = (value: number) => ((value % 1) * 2 ** 32) | 0
const START = PRIMES.slice(0, 8).map((prime) => fractionBits(Math.sqrt(prime)))
const ROUNDS = Int32Array.from(PRIMES, (prime) => fractionBits(Math.cbrt(prime)))

const BLOCK = 64

/**
 * SHA-256 of what comes bit by bit. The browser's own takes only what lies in memory in one piece, and a long text holds
 * up the page until it has been copied there.
 */
export function createSha256() {
  const state = Int32Array.from(START)
  const words = new Int32Array(BLOCK)
  const waiting = new Uint8Array(BLOCK)
  let length = 0

  function add(bytes: Uint8Array) {
    for (let from = 0; from < bytes.length;) {
      const held = length % BLOCK
      const taken = Math.min(BLOCK - held, bytes.length - from)
      // A full block can be taken only when nothing is waiting.
      if (taken === BLOCK) {
        mix(state, words, bytes, from)
      } else {
        waiting.set(bytes.subarray(from, from + taken), held)
        if (held + taken === BLOCK) mix(state, words, waiting, 0)
      }
      from += taken
      length += taken
    }
  }

  /** In hexadecimal. Nothing can be added after it. */
  function finish(): string {
    const end = new DataView(new ArrayBuffer(8))
    // The length in bits is fixed before the padding, because `add` counts that too.
    end.setBigUint64(0, BigInt(length) * 8n)
    add(Uint8Array.of(0x80))
    // Zeros up to 8 bytes before a block's end. After a message of 3 bytes and the 0x80, `length`
    // is 4: (128 - 8 - 4) % 64 = 52, and 4 + 52 + 8 = 64.
    add(new Uint8Array((2 * BLOCK - 8 - (length % BLOCK)) % BLOCK))
    add(new Uint8Array(end.buffer))
    return Array.from(state, (word) => (word >>> 0).toString(16).padStart(8, '0')).join('')
  }

  return { add, finish }
}

function mix(state: Int32Array, words: Int32Array, bytes: Uint8Array, from: number) {
  for (let index = 0; index < 16; index++) {
    const at = from + index * 4
    words[index] = (bytes[at]! << 24) | (bytes[at + 1]! << 16) | (bytes[at + 2]! << 8) | bytes[at + 3]!
  }
  for (let index = 16; index < BLOCK; index++) {
    const early = words[index - 15]!
    const late = words[index - 2]!
    const spreadEarly = rotate(early, 7) ^ rotate(early, 18) ^ (early >>> 3)
    const spreadLate = rotate(late, 17) ^ rotate(late, 19) ^ (late >>> 10)
    // The sum may outgrow 32 bits; storing it in an `Int32Array` keeps the low 32.
    words[index] = words[index - 16]! + spreadEarly + words[index - 7]! + spreadLate
  }

  let a = state[0]!
  let b = state[1]!
  let c = state[2]!
  let d = state[3]!
  let e = state[4]!
  let f = state[5]!
  let g = state[6]!
  let h = state[7]!
  for (let index = 0; index < BLOCK; index++) {
    const choice = (e & f) ^ (~e & g)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    const first =
      (h + (rotate(e, 6) ^ rotate(e, 11) ^ rotate(e, 25)) + choice + ROUNDS[index]! + words[index]!) | 0
    const second = (rotate(a, 2) ^ rotate(a, 13) ^ rotate(a, 22)) + majority
    // Shifted from the last to the first, so that each takes its neighbour's value before that is
    // overwritten.
    h = g
    g = f
    f = e
    e = (d + first) | 0
    d = c
    c = b
    b = a
    a = (first + second) | 0
  }
  state[0]! += a
  state[1]! += b
  state[2]! += c
  state[3]! += d
  state[4]! += e
  state[5]! += f
  state[6]! += g
  state[7]! += h
}

/**
 * `>>>` fills with zeros; `>>` would smear the sign of a negative word over the bits rotated in.
 */
const rotate = (word: number, bits: number) => (word >>> bits) | (word << (32 - bits))
