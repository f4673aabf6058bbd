// Calm landscapes for the headers, 800 wide and 400 high. The figures of the ledger stand on them in light type, so
// nothing here is brighter than half-light, and what there is to see stands at the right.

const shape = (path, colour, more = '') => `<path d="${path}" fill="${colour}" ${more}/>`
const line = (path, colour, width, more = '') =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" ${more}/>`
const disc = (x, y, radius, colour, more = '') =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${colour}" ${more}/>`
const oval = (x, y, width, height, colour, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${width}" ry="${height}" fill="${colour}" ${more}/>`
/**
 * SVG applies the scale first, then the turn, then the move, so x and y are pixels of the whole
 * picture. A hall with its floor at 100, placed at 226 with scale 0.72, stands at 226 + 72 = 298.
 */
const place = (x, y, scale, drawing, turn = 0) =>
  `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale})">${drawing}</g>`
const each = (list, draw) => list.map(draw).join('')
const numbers = (count) => Array.from({ length: count }, (_, index) => index)

/** The same scattered places at every drawing. */
const scattered = (count, width, height, left = 0, top = 0) =>
  numbers(count).map((index) => [
    Math.round(left + ((index * 0.618034 + 0.21) % 1) * width),
    Math.round(top + ((index * 0.7548777 + 0.37) % 1) * height),
  ])

/** A range of hills from edge to edge. */
function hills(height, swing, length, shift, colour, more) {
  // Two waves are added, so the ridge stays within 1.4 swings of the height; y grows downwards,
  // hence the minus. A full turn of the longer wave takes 6.28 times the length. For height 300,
  // swing 18, length 130 and shift 1, the left edge lies at 300 - 18 * 0.84, rounded to 285.
  const at = (x) =>
    Math.round(height - swing * Math.sin(x / length + shift) - swing * 0.4 * Math.sin(x / (length * 0.43)))
  const points = numbers(9).map((index) => [index * 100, at(index * 100)])
  // Without the first point, index names the point before the current one. Each control point has
  // the height of its own end, so the curve is level at every joint and shows no corner: from
  // 0,285 to 100,275 the piece is C40 285 60 275 100 275.
  const curve = points.slice(1).map(([x, y], index) => {
    const [formerX, formerY] = points[index]
    return `C${formerX + 40} ${formerY} ${x - 40} ${y} ${x} ${y}`
  })
  // The area is filled down to the lower edge, so ranges must be drawn from the farthest to the
  // nearest.
  return shape(`M0 ${points[0][1]}${curve.join('')}V400H0Z`, colour, more)
}

/**
 * The id is fixed, so a picture can have only one glow; a second would take the colours of the
 * first.
 */
const glow = (x, y, radius, colour, strength = 0.5) =>
  `<radialGradient id="glow"><stop stop-color="${colour}" stop-opacity="${strength}"/><stop offset="1" stop-color="${colour}" stop-opacity="0"/></radialGradient>` +
  disc(x, y, radius, 'url(#glow)')

/**
 * Spreads the colours evenly, three of them at 0, 0.5 and 1. It needs at least two, as one alone
 * would divide zero by zero.
 */
function wallpaper(colours, drawing) {
  const stops = colours.map(
    (colour, index) => `<stop offset="${index / (colours.length - 1)}" stop-color="${colour}"/>`,
  )
  // The picture fills its frame at any shape. A narrower frame cuts off the left side, so a square
  // one shows only x from 400 to 800; a wider one loses the same at top and bottom.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 400" preserveAspectRatio="xMaxYMid slice">
<linearGradient id="sky" x2="0.6" y2="1">${stops.join('')}</linearGradient><path fill="url(#sky)" d="M0 0H800V400H0Z"/>
${drawing}
</svg>
`
}

/** A hall under a roof with rising eaves; its middle stands at 0, its floor at 100. */
const hall = (roof, wall, gold) =>
  shape('M-74 100V34H74V100Z', wall) +
  each([-62, -37, -12, 12, 37, 62], (x) => line(`M${x} 40V100`, roof, 5)) +
  shape(
    'M-118 26C-86 24 -66 8 -54 -12H54C66 8 86 24 118 26C112 36 100 40 86 40H-86C-100 40 -112 36 -118 26Z',
    roof,
  ) +
  line('M-54 -12H54M-110 30C-90 34 90 34 110 30', gold, 3)

/**
 * The large hall comes after the two small ones because its roof overlaps theirs. Its floor lies
 * at 196 + 115 = 311, lower than their 298, which brings it nearer.
 */
const palace = wallpaper(
  ['#4A0E17', '#7A1B1C', '#8E1F1C'],
  glow(610, 150, 230, '#C8402E') +
    disc(610, 150, 74, '#A93226') +
    hills(300, 18, 130, 1, '#6E1719') +
    place(470, 226, 0.72, hall('#5A1014', '#701A1A', '#8F5A22')) +
    place(750, 226, 0.72, hall('#5A1014', '#701A1A', '#8F5A22')) +
    place(610, 196, 1.15, hall('#450A10', '#6A1718', '#9A6526')) +
    shape('M0 400V322H800V400Z', '#3E0910') +
    line('M0 322H800', '#8F5A22', 3) +
    each(numbers(27), (index) => line(`M${index * 30 + 8} 322V344`, '#6A1718', 4)),
)

const porcelain = wallpaper(
  ['#0D2B45', '#15506A', '#1A6B70'],
  glow(640, 110, 190, '#3A7B78') +
    disc(640, 110, 46, '#367C7B') +
    hills(230, 52, 88, 0.6, '#1C6F78', 'opacity="0.8"') +
    hills(268, 44, 70, 2.2, '#175D70') +
    hills(310, 34, 96, 3.6, '#124A63') +
    hills(356, 20, 120, 5, '#0D3550') +
    each(
      [
        [420, 120, 1],
        [590, 196, 0.8],
        [720, 226, 1],
      ],
      ([x, y, scale]) =>
        place(
          x,
          y,
          scale,
          line(
            'M-60 12H40C58 12 58 -12 40 -12C30 -12 26 -2 34 2M-28 12C-44 12 -46 -8 -30 -10C-26 -26 0 -26 4 -10',
            '#417A7D',
            4,
            'opacity="0.7"',
          ),
        ),
    ),
)

/**
 * The thin lines trace the slanted left edges of the three planes, so both must be changed
 * together. The rings fade outwards: from the first to the sixth the width falls from 3 to 1 and
 * the opacity from 0.9 to 0.3.
 */
const gold = wallpaper(
  ['#0B0B0D', '#1E1E22', '#2C2820'],
  shape('M420 0H800V400H250Z', '#232227') +
    shape('M560 0H800V400H420Z', '#2B2A2E') +
    shape('M700 0H800V400H600Z', '#35322F') +
    line('M420 0L250 400M560 0L420 400M700 0L600 400', '#8A6A2C', 1.5, 'opacity="0.8"') +
    each(
      [60, 96, 132, 168, 204, 240],
      (radius, index) =>
        `<circle cx="690" cy="220" r="${radius}" fill="none" stroke="#8B6C2E" stroke-width="${3 - index * 0.4}" opacity="${0.9 - index * 0.12}"/>`,
    ) +
    disc(690, 220, 30, '#7D6029') +
    disc(690, 220, 22, '#876833'),
)

const whale =
  shape(
    'M-120 4C-96 -44 -20 -52 40 -30C72 -18 92 -8 112 -8C124 -22 140 -30 156 -30C150 -14 140 -2 126 2C140 8 148 20 150 34C134 32 120 22 112 8C80 22 30 42 -30 40C-80 38 -112 24 -120 4Z',
    '#0F4F7D',
  ) +
  shape('M-118 10C-84 22 -30 24 10 12C-10 34 -40 40 -60 38C-92 34 -112 24 -118 10Z', '#2A76A0') +
  shape('M-20 26C-8 44 4 54 22 58C24 44 16 30 4 20Z', '#0C4370') +
  disc(-86, 0, 4, '#3C7897')

/**
 * The heights of the pillars stand in two equal lists, one for the shafts and one for the
 * capitals, and are matched to x by index. The second capital reaches from 236 up to 226, where
 * the roof rests on it. The nearer hills come later and hide the feet of the pillars.
 */
const ocean = wallpaper(
  ['#04223F', '#075086', '#06406E'],
  each([430, 540, 660], (x, index) =>
    shape(`M${x} 0H${x + 46}L${x - 60} 400H${x - 170}Z`, '#29799E', `opacity="${0.16 + index * 0.05}"`),
  ) +
    hills(330, 16, 110, 2, '#0A4674') +
    each(
      [560, 612, 716, 768],
      (x, index) =>
        shape(`M${x - 14} 400V${[268, 236, 250, 292][index]}H${x + 14}V400Z`, '#0B3D67') +
        shape(`M${x - 21} ${[268, 236, 250, 292][index]}h42v-10h-42Z`, '#12507F'),
    ) +
    shape('M586 226H742L664 190Z', '#0E4672') +
    hills(372, 12, 90, 4, '#052C4E') +
    place(560, 128, 0.95, whale, -6) +
    each(
      scattered(14, 380, 300, 400, 20),
      ([x, y], index) =>
        `<circle cx="${x}" cy="${y}" r="${3 + (index % 4) * 2}" fill="none" stroke="#3E7892" stroke-width="1.5" opacity="0.6"/>`,
    ),
)

const lily = (petal, heart) =>
  each(
    [-60, -30, 0, 30, 60],
    (turn) =>
      `<path d="M0 0C-12 -14 -8 -34 0 -42C8 -34 12 -14 0 0Z" fill="${petal}" transform="rotate(${turn})"/>`,
  ) +
  each(
    [-42, 42, -14, 14],
    (turn) =>
      `<path d="M0 0C-9 -10 -6 -24 0 -30C6 -24 9 -10 0 0Z" fill="${heart}" transform="rotate(${turn})"/>`,
  )

/**
 * Width, height and colour of the strokes repeat after 5, 3 and 4, so no combination returns
 * within the 46. Stroke 7 gets 68, 7 and the fourth colour. Each pad is an arc that stops short of
 * a full round and returns to the centre, which leaves the notch. The three lilies are placed just
 * above the centres of their pads and must move with them.
 */
const garden = wallpaper(
  ['#2B4159', '#44597F', '#54588A'],
  each(scattered(46, 800, 400), ([x, y], index) =>
    oval(
      x,
      y,
      40 + (index % 5) * 14,
      5 + (index % 3) * 2,
      ['#57729A', '#6C6A9E', '#3F6E78', '#4A5C88'][index % 4],
      'opacity="0.45"',
    ),
  ) +
    each(
      [
        [470, 300, 62],
        [590, 236, 50],
        [690, 316, 78],
        [760, 214, 44],
        [560, 366, 58],
        [400, 214, 36],
      ],
      ([x, y, width]) =>
        oval(x, y + 5, width, width * 0.3, '#2C4A58') +
        shape(
          `M${x} ${y}L${x + width} ${y - 8}A${width} ${width * 0.3} 0 1 1 ${x + width * 0.8} ${y - width * 0.18}Z`,
          '#467A6C',
        ) +
        oval(x - width * 0.2, y - 2, width * 0.5, width * 0.12, '#497B68', 'opacity="0.6"'),
    ) +
    place(690, 306, 1, lily('#8C5C78', '#90647C')) +
    place(590, 230, 0.66, lily('#82587E', '#8C6484')) +
    place(470, 294, 0.8, lily('#755C8A', '#7E6891')),
)

/** An ear of wheat, 200 high, in whatever colour it is used. */
const ear =
  line('M0 0C2 -60 -4 -110 5 -170', 'currentColor', 4) +
  each(numbers(6), (index) =>
    shape(
      'M0 0C-18 -4 -20 -18 -12 -24C-2 -18 2 -10 0 0ZM0 0C18 -4 20 -18 12 -24C2 -18 -2 -10 0 0Z',
      'currentColor',
      `transform="translate(4 ${-94 - index * 14})"`,
    ),
  ) +
  shape('M5 -170C-4 -182 -2 -194 6 -202C14 -194 14 -182 5 -170Z', 'currentColor')

/**
 * The ear is defined once and used sixteen times; its currentColor takes the colour set on each
 * use.
 */
const harvest = wallpaper(
  ['#4A280B', '#7C4811', '#93590F'],
  glow(600, 170, 250, '#9C661A') +
    disc(600, 170, 56, '#9E6416') +
    hills(240, 22, 140, 0.4, '#85500F') +
    hills(280, 20, 110, 2.4, '#74440E') +
    hills(326, 16, 130, 4.2, '#61370C') +
    `<defs><g id="ear">${ear}</g></defs>` +
    each(numbers(16), (index) => {
      // The remainders vary the ears without chance. Number 7 stands at 589,436 with turn 0 and
      // size 1.16, so its tip reaches up to about 202. The feet lie below 400, out of sight.
      const [x, y, turn] = [400 + index * 27, 420 + (index % 3) * 16, -10 + (index % 5) * 5]
      const [size, colour] = [0.8 + (index % 4) * 0.12, ['#8A5D18', '#784C12', '#96661F'][index % 3]]
      return `<use href="#ear" color="${colour}" transform="translate(${x} ${y}) rotate(${turn}) scale(${size})"/>`
    }),
)

/**
 * A piece is 86 high and the next begins 92 further down; the edge line at 58 fills most of the
 * gap from 56 to 62. Five pieces run from above the picture to below it.
 */
const stalk = (x, width, colour, edge) =>
  each(
    numbers(5),
    (index) =>
      shape(`M${x} ${index * 92 - 30}h${width}v86h-${width}Z`, colour) +
      line(`M${x - 1} ${index * 92 + 58}h${width + 2}`, edge, 4),
  )
const leaves = (colour) =>
  each(
    [-64, -30, 4, 36],
    (turn) =>
      `<path d="M0 0C14 -12 44 -14 74 0C44 10 14 10 0 0Z" fill="${colour}" transform="rotate(${turn + 40})"/>`,
  )

/**
 * The size of a twig also chooses its direction: above 0.85 it is turned by 90 degrees and hangs
 * down to the left, otherwise it spreads to the right.
 */
const bamboo = wallpaper(
  ['#0C1F1C', '#17403A', '#245046'],
  glow(600, 130, 220, '#567869') +
    disc(600, 130, 62, '#54796A') +
    hills(330, 26, 120, 1.4, '#1B443C') +
    stalk(690, 20, '#2F6A58', '#1B4A3E') +
    stalk(744, 28, '#27594B', '#153C33') +
    stalk(516, 13, '#23544A', '#153C33') +
    each(
      [
        [690, 60, 1, '#34735F'],
        [744, 150, 1.1, '#2C6453'],
        [516, 92, 0.8, '#23544A'],
        [700, 236, 0.9, '#2C6453'],
        [528, 190, 0.7, '#2A5F52'],
      ],
      ([x, y, scale, colour]) => place(x, y, scale, leaves(colour), scale > 0.85 ? 90 : 0),
    ) +
    hills(378, 12, 100, 3, '#0D2723'),
)

/**
 * The leaves turn about the top of the trunk, so the move to 16,-168 must match the end of its
 * line.
 */
const palm = (colour) =>
  line('M0 0C-6 -60 4 -120 16 -168', colour, 9) +
  each(
    [-170, -140, -100, -66, -30, 4],
    (turn) =>
      `<path d="M0 0C22 -18 62 -18 88 8C58 0 26 2 0 0Z" fill="${colour}" transform="translate(16 -168) rotate(${turn})"/>`,
  )

/**
 * The upright lines of the floor are 26 apart at the horizon and 130 at the lower edge, so they
 * all aim at one point behind the sun. The gaps between the level lines grow from 14 to 38 for the
 * same depth.
 */
const vaporwave = wallpaper(
  ['#23104A', '#571D78', '#8A2A74'],
  `<linearGradient id="sun" x2="0" y2="1"><stop stop-color="#AA5D2C"/><stop offset="1" stop-color="#B02A72"/></linearGradient>` +
    glow(600, 170, 230, '#BF4084', 0.6) +
    disc(600, 168, 96, 'url(#sun)') +
    each([176, 196, 215, 233, 250], (y, index) => {
      // Half the width of a bar by Pythagoras: for y 250 it is the root of 9216 - 7056, about 46.
      // A y more than 96 away from 166 would give NaN.
      const half = Math.round(Math.sqrt(96 ** 2 - (y - 166) ** 2))
      return shape(`M${600 - half} ${y}h${half * 2}v${3 + index * 2}h-${half * 2}Z`, '#6B2176')
    }) +
    shape('M0 270H800V400H0Z', '#2A1258') +
    line('M0 270H800M0 284H800M0 304H800M0 332H800M0 370H800', '#7A3AA0', 2) +
    line(
      each(numbers(17), (index) => `M${600 + (index - 8) * 26} 270L${600 + (index - 8) * 130} 400`),
      '#7A3AA0',
      2,
    ) +
    place(440, 300, 0.9, palm('#1C0C40')) +
    place(748, 318, 1.15, palm('#1C0C40')),
)

/**
 * The rind repeats the upper curve of the cheese, so the two must change together. Each hole is a
 * dark disc under a lighter, smaller one that is moved to the lower right, which leaves the dark
 * rim at the upper left.
 */
const bakery = wallpaper(
  ['#4F2C0E', '#7C4812', '#8F5A12'],
  shape('M360 400C400 250 560 170 800 150V400Z', '#8A5810') +
    shape('M360 400C400 250 560 170 800 150V186C590 202 440 290 404 400Z', '#996619') +
    each(
      [
        [560, 300, 40],
        [680, 236, 26],
        [706, 340, 46],
        [472, 360, 22],
        [776, 262, 20],
        [618, 378, 18],
      ],
      ([x, y, radius]) =>
        disc(x, y, radius, '#6B420D') + disc(x + radius * 0.12, y + radius * 0.14, radius * 0.86, '#7F500E'),
    ) +
    shape(
      'M0 0H800V44C780 44 776 96 756 96S736 50 714 50S700 78 684 78S664 36 640 36S624 120 600 120S578 42 552 42S536 66 518 66S500 30 470 30S452 84 434 84S414 28 380 28H0Z',
      '#96631A',
    ) +
    line('M596 60V98M752 56V78', '#9A6A22', 6),
)

/**
 * The far half of the ring is drawn before the planet and the near half after it, so the ring
 * passes round it. Both are the same arc and differ in the sweep flag: 1 goes over the top, 0
 * underneath. Every seventh star is larger. The rocket is drawn upright, and the turn of 48 points
 * it to the upper right.
 */
const galaxy = wallpaper(
  ['#090B2B', '#24206A', '#452A8A'],
  glow(560, 240, 280, '#7440A8', 0.45) +
    each(scattered(70, 800, 400), ([x, y], index) =>
      disc(x, y, index % 7 ? 1.2 : 2.2, '#6B699C', 'opacity="0.8"'),
    ) +
    `<linearGradient id="planet" x2="1" y2="1"><stop stop-color="#7B5CB8"/><stop offset="1" stop-color="#382378"/></linearGradient>` +
    `<g transform="rotate(-18 640 190)">` +
    line('M520 190A120 30 0 0 1 760 190', '#5A489A', 9) +
    disc(640, 190, 74, 'url(#planet)') +
    line('M574 168C610 180 676 178 708 164M568 204C612 218 676 216 712 202', '#6A4CAE', 8, 'opacity="0.7"') +
    line('M520 190A120 30 0 0 0 760 190', '#6D5CAE', 9) +
    '</g>' +
    disc(470, 96, 18, '#576AB6') +
    disc(475, 100, 14, '#4556A4') +
    place(
      470,
      286,
      0.9,
      shape('M0 -46C20 -26 22 6 14 30H-14C-22 6 -20 -26 0 -46Z', '#666A9F') +
        shape('M14 4C30 14 32 30 28 42L13 30ZM-14 4C-30 14 -32 30 -28 42L-13 30Z', '#A04E86') +
        disc(0, -10, 8, '#2E3A8C') +
        shape('M-9 32H9L0 62Z', '#96602F'),
      48,
    ),
)

/**
 * The values are finished SVG texts, built once when the module loads.
 */
export const wallpapers = {
  forbidden_crimson: palace,
  celadon_porcelain: porcelain,
  titanium_black_gold: gold,
  deep_ocean: ocean,
  monet_garden: garden,
  golden_harvest: harvest,
  moonlit_bamboo: bamboo,
  vaporwave_sunset: vaporwave,
  cheese_bakery: bakery,
  galaxy_odyssey: galaxy,
}
