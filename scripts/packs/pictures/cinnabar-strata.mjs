import {
  HEIGHT,
  WIDTH,
  addGrain,
  blend,
  clamp,
  colour,
  ease,
  mix,
  noise,
  paint,
  ramp,
  roughness,
  seeded,
} from '../canvas.mjs'

const WAVES = 13
const GILDED = [3, 6, 9]
const SHADE = colour('#200403')
const stone = ramp('#2a0505', '#64100b', '#a02512', '#cf4c25', '#ef9058')

/** Waves of red rock, one before the other, with gold where three of them break. */
export function draw(context) {
  const waves = layWaves()
  const beds = noise(33)
  const sand = roughness(34, 3)

  paint(context, (x, y) => {
    const heights = waves.map(({ edge }) => edge[x])
    const index = Math.max(
      0,
      heights.findLastIndex((height) => height <= y),
    )
    const { tone, edge } = waves[index]
    const depth = y - heights[index]
    const slope = edge[x + 1] - edge[x]
    const calm = ease(-100, 1050, x)

    // Beds of sand lie one on the other and follow the wave.
    const bed = depth + beds(x * 0.004, index * 5) * 9 + beds(x * 0.0015, depth * 0.01 + index) * 16
    const line = (size, row) => beds(x * 0.0012 + row, bed / size + index * 13.7)
    const seams = ease(0.3, 0.42, line(15, 5)) * 0.2 - ease(0.34, 0.5, line(17, 4)) * 0.16
    const lines = line(26, 1) * 0.16 + line(9, 2) * 0.1 + line(3.2, 3) * 0.1 + seams
    const crest = Math.exp(-depth / 16) * 0.24 - slope * 0.5
    const light = tone + lines + crest + sand(x * 0.2, y * 0.24) * 0.06 - (1 - calm) * 0.34

    // The next wave throws its shadow on this one.
    const room = Math.max(0, Math.min(HEIGHT, ...heights.slice(index + 1)) - y)
    const brightness = (1 - 0.8 * Math.exp(-room / 19)) * mix(0.55, 1, calm)
    const rock = stone(light).map((part) => part * brightness)
    const front = GILDED.includes(index) ? gild(rock) : rock
    // An edge covers a part of its pixels. Behind it lies its own shadow.
    return blend(SHADE, front, clamp(depth))

    function gild(ground) {
      const gleam = clamp(0.62 + 0.75 * beds(x * 0.007, index + 50) - slope)
      const gold = blend(colour('#8f4a14'), colour('#ffe09a'), gleam * mix(0.3, 1, calm))
      const glow = Math.exp(-depth / 14) * gleam * calm
      const lit = ground.map((part, channel) => part + glow * [0.2, 0.1, 0.02][channel])
      const width = 5.4 + 3 * beds(x * 0.006, index)
      return blend(gold, lit, ease(width - 1, width + 1, depth))
    }
  })
  addGrain(context, 0.018, 35)
}

/** From the far one to the near one: how bright each is, and how high it stands at each place. */
function layWaves() {
  const random = seeded(31)
  const swell = noise(32)
  let height = -140
  return Array.from({ length: WAVES }, (_, index) => {
    height += 48 + random() * 52
    const top = height
    const edge = Float32Array.from({ length: WIDTH + 1 }, (__, x) => {
      const far = x / WIDTH
      const common = swell(far * 1.7 + 0.9, index * 0.1) * 170 * (0.3 + far * 0.7)
      return top + common + swell(far * 3.1, index * 0.83 + 20) * 40 - 70 * far
    })
    return { tone: 0.3 + random() * 0.36, edge }
  })
}
