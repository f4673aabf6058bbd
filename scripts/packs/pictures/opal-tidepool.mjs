import { HEIGHT, WIDTH, addGrain, clamp, ease, mix, paint, ramp, roughness, seeded } from '../canvas.mjs'

const PEARL =
  '#2aa39c #63cdbd #d8eedb #f7c4d4 #b9adec #84c4ee #7bdccb #e9efd2 #f5c3d6 #a9b4ee #7cd3dc #8fe0c6'
/** How deep the ground lies under the waves, for red, green and blue: water bends each a little differently. */
const DEPTHS = [296, 302, 308]
/** So far from beyond the picture light may come into it. */
const REACH = 200

/** The ground of a pool is mother-of-pearl, and the waves above it gather the light into a net. */
export function draw(context) {
  const light = gatherLight()
  const tides = roughness(41, 2)
  const layers = roughness(42, 3)
  const pearl = ramp(...PEARL.split(' '))

  paint(context, (x, y) => {
    const tide = tides(x * 0.0012, y * 0.0015)
    // Shells grow layer by layer.
    const growth = layers(x * 0.0016 + y * 0.0009, y * 0.009 - x * 0.004 + tide * 2)
    const shell = pearl((x - 560 + (y - 400) * 0.4) / 1500 + tide * 0.4 + growth * 0.05)
    const shallow = ease(330, 1330, x + tide * 190 - (y - HEIGHT / 2) * 0.3)
    // Water takes the red out of the light first.
    const clearness = [shallow ** 2.1 * 0.92, 0.24 + shallow ** 1.25 * 0.66, 0.25 + shallow ** 1.2 * 0.66]
    return shell.map((part, channel) => {
      const gathered = Math.max(0, light[channel][y * WIDTH + x] - 0.85)
      const line = gathered / (1 + gathered * 0.42)
      return clamp(part * clearness[channel] * (0.9 + growth * 0.09) + line * mix(0.012, 0.27, shallow))
    })
  })
  addGrain(context, 0.012, 43)
}

/** Sends four rays to a pixel through the waves. Where these bend many to one place, a line of light lies on the ground. */
function gatherLight() {
  const waves = makeWaves()
  const grounds = DEPTHS.map(() => new Float32Array(WIDTH * HEIGHT))
  for (let y = -REACH; y < HEIGHT + REACH; y += 0.5) {
    for (let x = -REACH; x < WIDTH + REACH; x += 0.5) {
      let [leanX, leanY] = [0, 0]
      for (const wave of waves) {
        const slope = wave.lift * Math.cos(x * wave.x + y * wave.y + wave.shift)
        leanX += wave.x * slope
        leanY += wave.y * slope
      }
      for (const [channel, depth] of DEPTHS.entries()) {
        illuminate(grounds[channel], x + leanX * depth, y + leanY * depth)
      }
    }
  }
  return grounds
}

function makeWaves() {
  const random = seeded(46)
  return Array.from({ length: 18 }, () => {
    const heading = random() * 2 * Math.PI
    const length = 110 + random() * 165
    const pace = (2 * Math.PI) / length
    const [x, y] = [Math.cos(heading) * pace, Math.sin(heading) * pace]
    return { x, y, shift: random() * 9, lift: length ** 1.2 / 700 }
  })
}

/** A ray falls between four pixels, and each gets its share. */
function illuminate(ground, x, y) {
  const [left, top] = [Math.floor(x), Math.floor(y)]
  if (left < 0 || top < 0 || left >= WIDTH - 1 || top >= HEIGHT - 1) return
  const [inX, inY] = [x - left, y - top]
  const at = top * WIDTH + left
  ground[at] += ((1 - inX) * (1 - inY)) / 4
  ground[at + 1] += (inX * (1 - inY)) / 4
  ground[at + WIDTH] += ((1 - inX) * inY) / 4
  ground[at + WIDTH + 1] += (inX * inY) / 4
}
