/*
 * Paints a town at dusk as stacked paper, from back to front, so each layer covers the ones before
 * it. Over the sky and its rings come the streets: each is planned as one outline with a list of
 * lit windows, cut out on a transparent canvas of its own, and laid on the picture with a shadow.
 * The windows are holes, through which lamps painted on the picture beforehand shine. Shading,
 * paper fibres and grain come last, because they have to cover everything. All chance comes from
 * fixed seeds, so the layout repeats.
 */
import { HEIGHT, MIDDLE, WIDTH, addGrain, newCanvas, noise, retouch, seeded } from '../canvas.mjs'

/** From the far ones to the near ones. The sun reddens those that it comes near. */
const STREETS = [
  { roofs: 470, size: 0.62, paper: '#c9705f', edge: '#f0a587', glow: 30, lit: 0, seed: 61 },
  { roofs: 530, size: 0.8, paper: '#95485f', edge: '#c57584', glow: 20, lit: 0.1, seed: 62 },
  { roofs: 598, size: 1, paper: '#613560', edge: '#8f5a86', glow: 12, lit: 0.3, seed: 63 },
  { roofs: 672, size: 1.25, paper: '#3d2450', edge: '#674678', glow: 5, lit: 0.42, seed: 64 },
  { roofs: 752, size: 1.6, paper: '#1f1536', edge: '#45345f', glow: 0, lit: 0.5, seed: 65 },
]
/**
 * The height of the rings' centre, which lies at `MIDDLE` across. The glow on the streets is
 * placed by it too.
 */
const SUN = 362
/** Sheets with round holes, and the sun behind the last one. */
const RINGS = [
  [430, '#4d2f63'],
  [335, '#7a4069'],
  [245, '#b25a67'],
  [160, '#f6c77f'],
]

/** A town of cut paper, one sheet behind the other, before a low sun. */
export function draw(context) {
  drawSky(context)
  for (const street of STREETS) drawStreet(context, street)

  // Darkens the left side, fading to nothing at 992 of 1600 pixels; beyond that the last stop,
  // which is clear, goes on.
  const calm = context.createLinearGradient(0, 0, WIDTH * 0.62, 0)
  calm.addColorStop(0, 'rgb(20 13 38 / 52%)')
  calm.addColorStop(1, 'rgb(20 13 38 / 0%)')
  fill(context, calm)

  const fibres = noise(66)
  // Multiplying all three channels alike changes the brightness by a few per cent and keeps the
  // hue. The second noise runs slower across than down, which draws it out into level streaks.
  retouch(context, (colour, x, y) => {
    const relief = fibres(x * 0.21, y * 0.21) * 0.022 + fibres(x * 0.07 + 9, y * 0.5) * 0.016
    return colour.map((part) => part * (1 + relief))
  })
  addGrain(context, 0.016, 67)
}

function drawSky(context) {
  const sky = context.createLinearGradient(0, 0, 0, 550)
  sky.addColorStop(0, '#241a44')
  sky.addColorStop(1, '#5b3566')
  fill(context, sky)
  // The widest comes first, or it would hide the smaller ones.
  for (const [radius, paper] of RINGS) {
    lay(context, 26, 34, () => {
      context.fillStyle = paper
      context.beginPath()
      context.arc(MIDDLE, SUN, radius, 0, 2 * Math.PI)
      context.fill()
    })
  }
}

function fill(context, colour) {
  context.fillStyle = colour
  context.fillRect(0, 0, WIDTH, HEIGHT)
}

/** Lays a sheet on the others. It lies a little above them. */
function lay(context, height, darkness, drawSheet) {
  // The shadow applies to whatever `drawSheet` paints; restoring keeps it off later fills. A
  // height of 26 moves it 5.2 to the right and about 4.3 down.
  context.save()
  context.shadowColor = `rgb(20 8 34 / ${darkness}%)`
  context.shadowBlur = height
  context.shadowOffsetX = height / 5
  context.shadowOffsetY = height / 6
  drawSheet()
  context.restore()
}

function drawStreet(context, street) {
  const { outline, windows } = planStreet(street)
  const sheet = cut(outline, street)
  // From here on, painting erases the sheet; only the opacity of the black counts.
  sheet.globalCompositeOperation = 'destination-out'
  sheet.fillStyle = 'black'
  for (const [x, y, width, height] of windows) {
    sheet.fillRect(x, y, width, height)
    // Somebody is at home.
    const lamp = context.createLinearGradient(0, y, 0, y + height)
    // The lamp goes on the picture, not on the sheet, and reaches 2 pixels beyond the hole on each
    // side, so that no older layer shows at the rim. The sheet then covers the excess.
    lamp.addColorStop(0, '#e8924f')
    lamp.addColorStop(1, '#ffd994')
    context.fillStyle = lamp
    context.fillRect(x - 2, y - 2, width + 4, height + 4)
  }
  lay(context, 20 * street.size, 50, () => context.drawImage(sheet.canvas, 0, 0))
}

function planStreet({ roofs, size, lit, seed }) {
  // One sequence feeds the whole street, so one call more or less changes every house after it.
  const random = seeded(seed)
  // All parts share this path and run clockwise, so where they overlap the winding adds up and
  // stays filled. A part drawn the other way round would cut a hole.
  const outline = new Path2D()
  const windows = []
  // A base below the houses closes the gaps between them from underneath.
  outline.rect(-60, roofs + 24 * size, WIDTH + 120, HEIGHT)
  for (let x = -50 - random() * 60; x < WIDTH + 40;) {
    const width = (56 + random() ** 1.5 * 104) * size
    // The sun looks through a gap.
    const height = 1 - 0.8 * Math.exp(-(((x + width / 2 - MIDDLE) / 190) ** 2))
    // At size 1 a house rises 4 to 154 above `roofs`, but only up to 34 in line with the sun,
    // where `height` falls to 0.2.
    const top = roofs - (random() ** 1.4 * 150 * height + 4) * size
    const addRoof = ROOFS[Math.floor(random() * ROOFS.length)]
    addRoof(outline, x, top, width, size)
    outline.rect(x, top, width, HEIGHT)
    windows.push(...placeWindows(x, top, width, size).filter(() => random() < lit))
    // Three in ten leave a gap; the others overlap by 2 pixels, so no seam shows between
    // neighbours.
    x += width + (random() < 0.3 ? random() * 26 * size : -2)
  }
  return { outline, windows }
}

/**
 * A step is a window of 11 and a gap of 10, times the size. At width 100 and size 1 there are 4
 * columns with a margin of 13 on both sides; adding 10 makes up for the gap that the last column
 * doesn't need.
 */
function placeWindows(x, top, width, size) {
  const step = 21 * size
  const columns = Math.floor((width - 16 * size) / step)
  const margin = (width - columns * step + 10 * size) / 2
  return Array.from({ length: columns * 4 }, (_, index) => [
    x + margin + (index % columns) * step,
    top + (20 + Math.floor(index / columns) * 29) * size,
    11 * size,
    15 * size,
  ])
}

function cut(outline, { size, paper, edge, glow }) {
  const sheet = newCanvas()
  sheet.fillStyle = edge
  sheet.fill(outline)
  // Keeps all further paint within the outline.
  sheet.globalCompositeOperation = 'source-atop'
  // The edge of the paper catches the light from the upper left.
  sheet.translate(1.1 + size * 0.5, 1.4 + size * 0.7)
  // At size 1 the paper is shifted 1.6 right and 2.1 down, which leaves a thin strip of the edge
  // colour at the left and the top.
  sheet.fillStyle = paper
  sheet.fill(outline)
  // Otherwise the light would be shifted along with the paper.
  sheet.resetTransform()
  const light = sheet.createRadialGradient(MIDDLE, SUN + 48, 60, MIDDLE, SUN + 48, 620)
  light.addColorStop(0, `rgb(255 150 118 / ${glow}%)`)
  light.addColorStop(1, 'rgb(255 150 118 / 0%)')
  fill(sheet, light)
  return sheet
}

/** What stands on the walls of a house, which begin at `top`. */
const ROOFS = [addFlatRoof, addGable, addDome, addSteps, addPavilion]

/**
 * Like the other roofs it reaches a little below `top`, so that it joins the wall without a seam.
 */
function addFlatRoof(outline, x, top, width, size) {
  outline.rect(x - 3 * size, top - 6 * size, width + 6 * size, 9 * size)
  outline.rect(x + width * 0.6, top - 26 * size, 14 * size, 30 * size)
}

/**
 * The height follows the width: a house 100 wide gets a gable 42 high.
 */
function addGable(outline, x, top, width, size) {
  outline.moveTo(x - 7 * size, top + 2)
  outline.lineTo(x + width / 2, top - width * 0.42)
  outline.lineTo(x + width + 7 * size, top + 2)
  outline.closePath()
}

function addDome(outline, x, top, width, size) {
  outline.moveTo(x + width * 0.06, top + 2)
  outline.arc(x + width / 2, top + 2, width * 0.44, Math.PI, 0)
  outline.closePath()
  outline.rect(x + width / 2 - 2 * size, top - width * 0.44 - 18 * size, 4 * size, 22 * size)
}

function addSteps(outline, x, top, width, size) {
  outline.rect(x + width * 0.16, top - 22 * size, width * 0.68, 26 * size)
  outline.rect(x + width * 0.32, top - 42 * size, width * 0.36, 46 * size)
  // The mast starts 4 sizes below the top of the upper step, so the two join.
  outline.rect(x + width / 2 - 1.5 * size, top - 78 * size, 3 * size, 40 * size)
}

/**
 * Each roof reaches past what carries it: the lower one spans 1.32 of the house's width, the upper
 * one 0.92 over a storey of 0.48.
 */
function addPavilion(outline, x, top, width, size) {
  const middle = x + width / 2
  addEaves(outline, middle, top, width * 0.66, 24 * size, size)
  outline.rect(middle - width * 0.24, top - 42 * size, width * 0.48, 44 * size)
  addEaves(outline, middle, top - 42 * size, width * 0.46, 30 * size, size)
  outline.rect(middle - 2 * size, top - 86 * size, 4 * size, 20 * size)
}

/** A roof whose corners rise. */
function addEaves(outline, middle, y, half, height, size) {
  // The tips lie above the floor of the eaves, which makes the corners rise; `half` is measured
  // from the middle to a tip.
  const [tip, belly, floor] = [y - 7 * size, y - 2 * size, y + 4 * size]
  outline.moveTo(middle - half, tip)
  outline.quadraticCurveTo(middle - half * 0.5, belly, middle - half * 0.3, y - height)
  outline.lineTo(middle + half * 0.3, y - height)
  outline.quadraticCurveTo(middle + half * 0.5, belly, middle + half, tip)
  outline.quadraticCurveTo(middle + half * 0.8, floor, middle + half * 0.6, floor)
  outline.lineTo(middle - half * 0.6, floor)
  outline.quadraticCurveTo(middle - half * 0.8, floor, middle - half, tip)
  outline.closePath()
}
