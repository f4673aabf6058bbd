// What the five backgrounds are drawn with. These files run in the browser.

export const WIDTH = 1600
export const HEIGHT = 800
/** Where the eye rests: a header shows the picture from the right. */
export const MIDDLE = WIDTH * 0.75

export function newCanvas(width = WIDTH, height = HEIGHT) {
  return new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
}

/** Gives each pixel its colour: red, green and blue, from 0 to 1. */
export function paint(context, colourAt) {
  const { width, height } = context.canvas
  const picture = context.createImageData(width, height)
  let at = 0
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const [red, green, blue] = colourAt(x, y)
      picture.data[at++] = red * 255
      picture.data[at++] = green * 255
      picture.data[at++] = blue * 255
      picture.data[at++] = 255
    }
  }
  context.putImageData(picture, 0, 0)
}

/** Changes each pixel: what comes in and goes out is a colour from 0 to 1. */
export function retouch(context, change) {
  const { width, height } = context.canvas
  const { data } = context.getImageData(0, 0, width, height)
  paint(context, (x, y) => {
    const at = (y * width + x) * 4
    return change([data[at] / 255, data[at + 1] / 255, data[at + 2] / 255], x, y)
  })
}

/** Takes the smoothness away, as film and paper do. */
export function addGrain(context, strength, seed) {
  const random = seeded(seed)
  retouch(context, (colour) => {
    const change = (random() + random() - 1) * strength
    return colour.map((part) => part + change)
  })
}

export const clamp = (value, low = 0, high = 1) => Math.min(high, Math.max(low, value))
export const mix = (from, to, share) => from + (to - from) * share
export const blend = (from, to, share) => from.map((part, index) => mix(part, to[index], share))

/** From 0 at the one value to 1 at the other, without a kink. */
export function ease(from, to, value) {
  const share = clamp((value - from) / (to - from))
  return share * share * (3 - 2 * share)
}

/** `#16324f` as red, green and blue, from 0 to 1. */
export const colour = (hex) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)

/** A ramp through colours that stand at equal distances. */
export function ramp(...hexes) {
  const colours = hexes.map(colour)
  return (share) => {
    const place = clamp(share) * (colours.length - 1)
    const index = Math.min(Math.floor(place), colours.length - 2)
    return blend(colours[index], colours[index + 1], place - index)
  }
}

/** Random numbers from 0 to 1, the same ones for the same seed. */
export function seeded(seed) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let bits = Math.imul(state ^ (state >>> 15), state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32
  }
}

/** Rises from 0 to 1, and neither begins nor ends with a bend. */
const swing = (share) => share ** 3 * (share * (share * 6 - 15) + 10)

/** Soft hills and valleys between -1 and 1, about one of each within a distance of 2. */
export function noise(seed) {
  const random = seeded(seed)
  const slopes = Array.from({ length: 256 }, () => {
    const angle = random() * 2 * Math.PI
    return [Math.cos(angle), Math.sin(angle)]
  })
  const order = Array.from({ length: 256 }, () => Math.floor(random() * 256))
  return (x, y) => {
    const left = Math.floor(x)
    const top = Math.floor(y)
    const [inX, inY] = [x - left, y - top]
    const corner = (stepX, stepY) => {
      const [slopeX, slopeY] = slopes[order[(order[(left + stepX) & 255] + top + stepY) & 255]]
      return slopeX * (inX - stepX) + slopeY * (inY - stepY)
    }
    const across = swing(inX)
    const upper = mix(corner(0, 0), corner(1, 0), across)
    return 1.4 * mix(upper, mix(corner(0, 1), corner(1, 1), across), swing(inY))
  }
}

/** The same with finer and finer detail. */
export function roughness(seed, layers = 4) {
  const layer = noise(seed)
  return (x, y) => {
    let sum = 0
    for (let index = 0, size = 1; index < layers; index++, size *= 2) {
      sum += layer(x * size + index * 17.3, y * size - index * 9.1) / size
    }
    return sum
  }
}
