// What the companion wears and holds. An outfit gives the colours of its clothes, and functions that draw the rest
// where the pose wants it: `[x, y, turn]`.

const line = (path, colour, width) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`
const shape = (path, colour) => `<path d="${path}" fill="${colour}"/>`
/**
 * Moves the origin to x and y and then turns about it, so a thing drawn around 0,0 keeps that
 * point where the pose puts it. A third entry of the point is not read here, so the turn has to be
 * passed on its own.
 */
const at = ([x, y], turn, drawing) => `<g transform="translate(${x} ${y}) rotate(${turn})">${drawing}</g>`

// Things to wear

const collar = (colour) => shape('M128 232C136 246 164 246 172 232L166 226L134 226Z', colour)
const hoodStrings = (colour) => line('M140 240L138 262M160 240L162 262', colour, 4)
const headband = (colour) => shape('M70 124C98 104 202 104 230 124L236 142C206 119 94 119 64 142Z', colour)

/**
 * SVG paints in order, so the shade and the visor must follow the crown that they partly cover.
 * drawCompanion adds the sprout after onHead, which leaves it in front of the cap.
 */
const cap = (colour, shade, visor) =>
  shape('M62 142C58 98 98 66 150 66C202 66 242 98 238 142C196 122 104 122 62 142Z', colour) +
  shape('M176 69C214 78 241 104 238 142C224 134 208 130 194 128C198 104 192 84 176 69Z', shade) +
  shape('M72 138C100 118 200 118 228 138C238 152 214 154 150 147C86 154 62 152 72 138Z', visor)

/**
 * The lenses are centred at 114 and 186, two pixels outside the eyes at 116 and 184, and at the
 * same height of 167. They are drawn over the eyes, so their fill must stay nearly clear.
 */
const glasses = (colour) =>
  `<g fill="#FFFFFF" fill-opacity="0.14" stroke="${colour}" stroke-width="5"><circle cx="114" cy="167" r="22"/><circle cx="186" cy="167" r="22"/></g>` +
  line('M137 164C145 158 155 158 163 164', colour, 5)

/**
 * The cushions cover 50 to 74 and 226 to 250, evenly about the middle at 150, and come last to
 * hide the ends of the band.
 */
const headphones = (colour, shade) =>
  line('M60 166C52 40 248 40 240 166', shade, 11) +
  [50, 226].map((x) => `<rect x="${x}" y="146" width="24" height="46" rx="12" fill="${colour}"/>`).join('')

const scholarsHat =
  shape('M90 84L210 84L210 114C196 130 104 130 90 114Z', '#16233F') +
  shape('M150 56L244 84L150 112L56 84Z', '#263A63') +
  shape('M150 56L244 84L150 88L56 84Z', '#34497A') +
  line('M150 84L226 92L228 124', '#FBBF24', 5) +
  line('M228 124L228 138', '#F59E0B', 11)

// Things to hold

const ball = (radius) =>
  `<circle r="${radius}" fill="#C2560F"/><circle cx="-2" cy="-2" r="${radius - 3}" fill="#F08A32"/>` +
  `<g transform="scale(${radius / 30})">${line('M-28 -4C-10 4 10 4 28 -6M-2 -29C6 -10 6 10 0 29M-20 -20C-8 -8 -8 12 -19 21M20 -21C11 -8 12 10 20 20', '#7A3208', 3)}</g>`

/**
 * The handle is at the origin and the barrel rises above it, so the pose gives the place of the
 * grip and a turn swings the bat round it.
 */
const bat =
  shape('M-5 12L-5 -30C-8 -48 -12 -66 -11 -84C-10 -98 10 -98 11 -84C12 -66 8 -48 5 -30L5 12Z', '#D99A52') +
  shape('M2 12L1 -30C3 -48 5 -74 3 -94C9 -93 11 -89 11 -84C12 -66 8 -48 5 -30L5 12Z', '#B4753A') +
  line('M-5 12L5 12', '#7C4A20', 8)

const board =
  `<g fill="#F6F1E4"><circle cx="-50" cy="10" r="8"/><circle cx="50" cy="10" r="8"/></g>` +
  line('M-84 -8L-70 0L70 0L84 -8', '#0B7C93', 11) +
  line('M-80 -8L-69 -2L69 -2L80 -8', '#4FD6E8', 4)

const microphone =
  shape('M-5 0L5 0L4 40L-4 40Z', '#2B3350') +
  `<circle cy="-8" r="14" fill="#8E9BBF"/><circle cx="-2" cy="-10" r="11" fill="#C9D2E8"/>` +
  shape('M-9 2L9 2L7 10L-7 10Z', '#3F66D4')

const chart =
  `<rect x="-28" y="-36" width="56" height="68" rx="7" fill="#FFFFFF"/>` +
  line('M-16 14L-6 0L4 6L16 -16', '#1D9A6C', 6) +
  line('M-16 -24L2 -24', '#C5CCDD', 5)

const mug =
  line('M20 -8C38 -8 38 16 18 14', '#E8DCC8', 7) +
  shape('M-22 -18L22 -18L19 20C18 26 -18 26 -19 20Z', '#FFFDF7') +
  `<ellipse cy="-18" rx="22" ry="6" fill="#7A4A2B"/>` +
  shape('M0 13C-10 6 -9 -3 -3 -3C-1 -3 0 -1 0 0C0 -1 1 -3 3 -3C9 -3 10 6 0 13Z', '#E7765B')

/**
 * Bends both wisps while their ends stay fixed: drift 0 puts the bends of the first at -14 and -2,
 * drift 4 at -10 and -6. Keep it from -2 to 14, because the minus signs are part of the text and a
 * negative result would put two in a row.
 */
const steam = (drift) =>
  `<g opacity="0.75">${line(`M-8 -30C-${14 - drift} -40 -${2 + drift} -46 -8 -56M8 -32C${2 + drift} -42 ${14 - drift} -48 8 -60`, '#FFFFFF', 5)}</g>`

const note = (colour) =>
  `<ellipse cx="-7" cy="12" rx="8" ry="6.5" fill="${colour}"/>` + line('M0 11L0 -16L14 -11', colour, 5)

const strokes = (colour, path) => `<g opacity="0.8">${line(path, colour, 5)}</g>`

// Outfits

export const scholar = {
  top: '#2F4A80',
  topShade: '#1B2C54',
  hem: '#FBBF24',
  sleeve: '#F7F3E8',
  sleeveShade: '#CFC7B2',
  sleeveLength: 0.8,
  trousers: '#6A7796',
  trousersShade: '#49546F',
  shoe: '#FBBF24',
  onBack: () => `<rect x="94" y="234" width="112" height="66" rx="22" fill="#D98A0B"/>`,
  onChest: () => collar('#FFFFFF') + line('M126 240L122 296M174 240L178 296', '#FBBF24', 9),
  onFace: () => glasses('#7A4A12'),
  onHead: () => scholarsHat,
}

/**
 * A sleeve length of 0 leaves the arm bare, since drawArm falls back to 0.55 only for undefined;
 * that is why no sleeve colours are given.
 */
export const player = {
  top: '#F47B20',
  topShade: '#C9500B',
  hem: '#FFFFFF',
  sleeveLength: 0,
  trousers: '#F47B20',
  trousersShade: '#C04C0A',
  trousersLength: 0.5,
  shoe: '#FFFFFF',
  sole: '#F9A45C',
  onChest: () => line('M144 266L154 260L154 290', '#FFFFFF', 8),
  onHead: () => headband('#FFFFFF'),
  // The pose must name the place of the ball. It is renamed because a variable called ball would
  // hide the function. This layer lies outside the group that lifts and leans, so a jump does not
  // carry the ball along.
  before: ({ ball: place, size = 30 }) => at(place, 12, ball(size)),
}

export const skater = {
  top: '#22B3CC',
  topShade: '#0E7490',
  hem: '#0E7490',
  sleeve: '#22B3CC',
  sleeveShade: '#0E7490',
  sleeveLength: 0.85,
  trousers: '#33415C',
  trousersShade: '#1F2A40',
  shoe: '#F9D34C',
  onChest: () => collar('#7FE3F2') + hoodStrings('#FFFFFF'),
  onHead: () => cap('#F9D34C', '#E0A91F', '#C98F12'),
  // Painted before the body, so the feet stand in front of the board.
  behind: ({ board: [x, y, turn] }) => at([x, y], turn, board),
}

export const batter = {
  top: '#FFFFFF',
  topShade: '#D5DEDA',
  hem: '#0B8A63',
  sleeve: '#12A377',
  sleeveShade: '#07694B',
  trousers: '#F2F5F3',
  trousersShade: '#BFCBC6',
  shoe: '#0B8A63',
  onChest: () => line('M150 240L150 298', '#12A377', 4) + collar('#12A377'),
  onHead: () => cap('#12A377', '#0A7C5A', '#07694B'),
  // The bat is drawn in exactly one of two layers: onBack comes before the torso, inHands after
  // the arms. Both lie in the leaning group, so the same numbers mean the same place.
  onBack: ({ bat: [x, y, turn], batBehind }) => (batBehind ? at([x, y], turn, bat) : ''),
  inHands: ({ bat: [x, y, turn], batBehind }) => (batBehind ? '' : at([x, y], turn, bat)),
  before: ({ hit }) =>
    hit
      ? `<circle cx="${hit[0]}" cy="${hit[1]}" r="13" fill="#FFFFFF"/>` +
        at(hit, 0, line('M-7 -9C-2 -3 -2 4 -7 9', '#E5484D', 3))
      : '',
}

export const dancer = {
  top: '#C026D3',
  topShade: '#7E1A93',
  hem: '#F5D0FE',
  sleeve: '#C026D3',
  sleeveShade: '#7E1A93',
  sleeveLength: 0.85,
  trousers: '#3B2A66',
  trousersShade: '#271A4A',
  shoe: '#67E8F9',
  onChest: () => collar('#F0ABFC') + hoodStrings('#FFFFFF'),
  onHead: () => headphones('#67E8F9', '#2BB6CC'),
  before: ({ notes = [] }) => notes.map(([x, y, turn]) => at([x, y], turn, note('#F5D0FE'))).join(''),
}

export const runner = {
  top: '#C8F250',
  topShade: '#8BBE1B',
  hem: '#FFFFFF',
  sleeveLength: 0,
  trousers: '#2F4A1B',
  trousersShade: '#1D3010',
  trousersLength: 0.45,
  shoe: '#FF7A59',
  onChest: () => line('M122 262C140 270 160 270 178 262', '#FFFFFF', 9),
  onHead: () => headband('#FF7A59'),
  behind: ({ wind }) => (wind ? strokes('#FFFFFF', wind) : ''),
}

export const anchor = {
  top: '#2F55B8',
  topShade: '#1A3275',
  sleeve: '#2F55B8',
  sleeveShade: '#1A3275',
  sleeveLength: 0.9,
  trousers: '#22396F',
  trousersShade: '#15244A',
  trousersLength: 0.95,
  shoe: '#3B2A20',
  sole: '#1E1510',
  onChest: () =>
    shape('M126 231L150 286L174 231Z', '#FFFFFF') +
    shape('M145 240L155 240L158 270L150 280L142 270Z', '#E5484D') +
    line('M126 233L148 290M174 233L152 290', '#1A3275', 6),
  // One, both or neither may be held. What is held needs its turn as the third number, which goes
  // into the transform as it is.
  inHands: ({ microphone: held, chart: sheet }) =>
    (held ? at(held, held[2], microphone) : '') + (sheet ? at(sheet, sheet[2], chart) : ''),
}

export const idler = {
  top: '#E9B872',
  topShade: '#BF8238',
  hem: '#F7DDB0',
  sleeve: '#E9B872',
  sleeveShade: '#BF8238',
  sleeveLength: 0.85,
  trousers: '#7B6A58',
  trousersShade: '#564839',
  shoe: '#F3E4CB',
  sole: '#C9A77C',
  onChest: () =>
    line('M116 268L128 276L140 268L152 276L164 268L176 276L186 269', '#F7DDB0', 5) +
    line('M118 236C134 250 166 250 182 236', '#5E9B52', 17) +
    line('M174 244L180 280', '#4C8442', 15),
  // Drift 0 is a valid stage of the steam, so only a missing one leaves it out; a plain truth test
  // would drop it.
  inHands: ({ mug: place, steam: drift }) => at(place, 0, mug + (drift === undefined ? '' : steam(drift))),
}
