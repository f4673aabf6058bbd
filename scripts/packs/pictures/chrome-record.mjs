import { HEIGHT, MIDDLE, addGrain, blend, clamp, colour, ease, mix, noise, paint } from '../canvas.mjs'

// From the middle to the edge.
const PIN = 17
const LABEL = 214
const RADIUS = 690
/** Where one piece of music ends and the next one begins. */
const PAUSES = [300, 392, 470, 556, 632]
const VINYL = colour('#08090c')
const LAMPS = [
  { at: [-900, -520, 900], tint: colour('#cfdcec'), strength: 0.62, sharpness: 120 },
  { at: [420, -1500, 700], tint: colour('#e8c9a0'), strength: 0.26, sharpness: 190 },
]

/** A record under a lamp at its upper left, with a label of brushed metal. */
export function draw(context) {
  const grooves = noise(11)
  const scratches = noise(12)
  paint(context, (x, y) => {
    const [right, down] = [x - MIDDLE, y - HEIGHT / 2]
    const distance = Math.max(1, Math.hypot(right, down))
    const place = { right, down, distance, unitX: right / distance, unitY: down / distance }
    if (distance < LABEL + 1) return blend(labelAt(place, scratches), VINYL, clamp(distance - LABEL))
    const table = tableAt(x, y)
    return distance > RADIUS + 1 ? table : blend(vinylAt(place, grooves), table, clamp(distance - RADIUS))
  })
  addGrain(context, 0.016, 13)
}

/** The table, with the shadow of the record that lies a little above it. */
function tableAt(x, y) {
  const light = 1 - ease(0, 1500, Math.hypot(x - 260, y + 160))
  const shadow = ease(90, -40, Math.hypot(x - MIDDLE + 34, y - HEIGHT / 2 - 40) - RADIUS)
  return blend(colour('#08090d'), colour('#1c212b'), light).map((part) => part * (1 - 0.75 * shadow))
}

function vinylAt(place, grooves) {
  const { distance, unitX, unitY } = place
  const isPlayed = ease(LABEL + 38, LABEL + 44, distance) * ease(RADIUS - 16, RADIUS - 22, distance)
  const groove = (grooves(distance * 0.9, 3.5) + grooves(distance * 0.31, 8.5)) / 2
  const pause = Math.max(...PAUSES.map((at) => near(distance, at, 5)))
  const rim = near(distance, RADIUS, 4) * (0.1 + 0.38 * clamp(-unitX * 0.75 - unitY * 0.6))
  const lit = VINYL.map((part) => part + rim)
  for (const { at, tint, strength, sharpness } of LAMPS) {
    const glance = glanceAt(place, at, groove * 0.045 * isPlayed)
    const sheen =
      glance ** (sharpness * (1 + pause * 2)) * (1 - pause * 0.55) * (1 + groove * 0.75 * isPlayed)
    const haze = glance ** (sharpness / 9) * 0.16 * (1 + groove * 0.3)
    for (const channel of lit.keys()) lit[channel] += tint[channel] * strength * (sheen + haze)
  }
  // The label casts a narrow shadow.
  return lit.map((part) => part * ease(LABEL - 8, LABEL + 14, distance))
}

/** How nearly a groove mirrors a lamp: 1 where it runs square to the light. */
function glanceAt({ right, down, unitX, unitY }, [lampX, lampY, lampZ], tilt) {
  const [toX, toY] = [lampX - right, lampY - down]
  const way = Math.hypot(toX, toY, lampZ)
  const [halfX, halfY, halfZ] = [toX / way, toY / way, lampZ / way + 1]
  const along = (halfY * unitX - halfX * unitY) / Math.hypot(halfX, halfY, halfZ) + tilt
  return Math.sqrt(Math.max(0, 1 - along * along))
}

function labelAt({ right, down, distance, unitX, unitY }, scratches) {
  const angle = Math.atan2(down, right)
  const scratch =
    scratches(distance * 0.55, angle * 1.2) * 0.6 + scratches(distance * 1.3, angle * 3 + 40) * 0.4
  const sheen =
    0.5 +
    0.3 * Math.cos(2 * (angle - 0.62) + scratch * 0.22) +
    0.2 * Math.cos(4 * (angle - 0.5) + scratch * 0.4) +
    0.07 * Math.cos(7 * angle + 1)
  const metal = blend(colour('#5d6472'), colour('#f4f6fa'), clamp(sheen + scratch * 0.09))

  // What is turned out of the metal catches light on the side that faces the lamp.
  const facing = -unitX * 0.6 - unitY * 0.8
  const ring = near(distance, 86, 2.5) - near(distance, 90, 2.5)
  const relief = near(distance, LABEL - 3, 4) * 0.35 + ring * 0.4 - near(distance, PIN + 13, 5) * 0.7
  const plate = metal.map((part) => clamp(part + relief * facing))
  const hole = blend(VINYL, plate, ease(PIN + 7, PIN + 9, distance))
  const pin = colour('#c9ced8').map((part) => part * mix(0.62, 0.62 + 0.55 * facing, (distance / PIN) ** 2))
  return blend(pin, hole, ease(PIN - 1, PIN + 1, distance))
}

/** From 1 at a place to 0 as far from it as `reach`. */
const near = (distance, place, reach) => ease(reach, 0, Math.abs(distance - place))
