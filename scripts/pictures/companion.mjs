// 禾禾, the companion: a grain of rice with a sprout on its head. One body, drawn from parts; a pose moves its joints,
// an outfit dresses it. The picture is 300 wide and 400 high, the light comes from the upper left.

const GRAIN = { light: '#FFF9EC', plain: '#FDEBCB', shade: '#EDCB9B' }
const LEAF = { light: '#B9E36F', plain: '#7DC242', shade: '#4C9A34' }
const HUSK = { light: '#C98544', plain: '#9C5B2A', shade: '#72401C' }
const INK = '#3A2418'

/**
 * How the companion stands when nothing moves it. Left and right are the viewer's. An arm is given by its elbow and
 * hand, a leg by its knee and foot; the rest are degrees and pixels.
 */
const STANDING = {
  face: 'smile',
  leftArm: '92,268 96,300',
  rightArm: '208,268 204,300',
  leftLeg: '130,335 125,366',
  rightLeg: '170,335 175,366',
  feet: [0, 0],
  lean: 0,
  lift: 0,
  head: 0,
  sway: 0,
  look: 0,
}

/** Draws the companion in an outfit: its colours, and the functions that draw what it wears and holds. */
export function drawCompanion(outfit, pose = {}) {
  const joints = { ...STANDING, ...pose }
  const worn = (place) => outfit[place]?.(joints) ?? ''
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 400">
    ${drawGradients(outfit)}
    <g transform="translate(9 24) scale(0.94)">
      ${worn('behind')}
      <g transform="translate(0 ${-joints.lift})">
        ${drawLeg(outfit, '134,304', joints.leftLeg, joints.feet[0])}
        ${drawLeg(outfit, '166,304', joints.rightLeg, joints.feet[1])}
        <g transform="rotate(${joints.lean} 150 306)">
          ${worn('onBack')}
          ${drawTorso(outfit)}
          ${worn('onChest')}
          <g transform="rotate(${joints.head} 150 226)">
            ${drawHead()}
            <g transform="translate(${joints.look} 0)">${drawFace(joints.face)}${worn('onFace')}</g>
            ${drawHusk()}
            ${worn('onHead')}
            ${drawSprout(joints.sway)}
          </g>
          ${drawArm(outfit, '117,246', joints.leftArm)}
          ${drawArm(outfit, '183,246', joints.rightArm)}
          ${worn('inHands')}
        </g>
      </g>
      ${worn('before')}
    </g>
  </svg>`
}

function drawGradients({ top, topShade }) {
  return `<defs>
    <radialGradient id="grain" cx="0.36" cy="0.26" r="0.85">
      <stop offset="0" stop-color="${GRAIN.light}"/>
      <stop offset="0.55" stop-color="${GRAIN.plain}"/>
      <stop offset="1" stop-color="${GRAIN.shade}"/>
    </radialGradient>
    <linearGradient id="top" x1="0.1" y1="0" x2="0.9" y2="1">
      <stop offset="0.3" stop-color="${top}"/>
      <stop offset="1" stop-color="${topShade}"/>
    </linearGradient>
    <linearGradient id="husk" x1="0.2" y1="0" x2="0.8" y2="1">
      <stop offset="0" stop-color="${HUSK.light}"/>
      <stop offset="0.5" stop-color="${HUSK.plain}"/>
      <stop offset="1" stop-color="${HUSK.shade}"/>
    </linearGradient>
    <linearGradient id="leaf" x1="0" y1="0" x2="1" y2="1">
      <stop offset="0" stop-color="${LEAF.light}"/>
      <stop offset="0.5" stop-color="${LEAF.plain}"/>
      <stop offset="1" stop-color="${LEAF.shade}"/>
    </linearGradient>
  </defs>`
}

function drawHead() {
  return `<path fill="url(#grain)" d="M150 74C206 74 238 114 238 160C238 206 200 230 150 230C100 230 62 206 62 160C62 114 94 74 150 74Z"/>`
}

/** What is left of the husk looks like hair. */
function drawHusk() {
  return `<path fill="${HUSK.shade}" opacity="0.16" d="M66 168C72 152 80 144 90 142C116 148 146 140 160 120C176 142 204 146 216 140C226 146 232 156 235 168C236 120 206 84 150 84C94 84 64 120 66 168Z"/>
    <path fill="url(#husk)" d="M62 163C57 110 94 69 150 69C206 69 243 110 238 163C234 149 227 139 217 133C202 139 174 134 160 111C147 131 112 142 86 134C74 139 66 150 62 163Z"/>
    <path d="M84 112C94 96 110 87 128 84" fill="none" stroke="#E8B478" stroke-width="7" stroke-linecap="round" opacity="0.6"/>`
}

/** Two leaves on a short stem; they bend with every movement. */
function drawSprout(sway) {
  return `<ellipse cx="150" cy="80" rx="10" ry="4" fill="${INK}" opacity="0.35"/>
  <g transform="rotate(${sway} 150 80)">
    <path d="M150 79C149 68 150 60 151 50" fill="none" stroke="${LEAF.shade}" stroke-width="8" stroke-linecap="round"/>
    <path fill="url(#leaf)" d="M150 56C138 60 102 58 90 24C120 12 148 24 150 56Z"/>
    <path fill="url(#leaf)" d="M151 54C150 24 176 4 210 10C208 42 178 62 151 54Z"/>
    <path d="M104 31C122 34 138 42 148 54M196 19C178 24 162 36 153 52" fill="none" stroke="${LEAF.light}" stroke-width="3.5" stroke-linecap="round" opacity="0.75"/>
  </g>`
}

const FACES = {
  smile: () => openEye(116) + openEye(184) + SMILE,
  open: () => openEye(116) + openEye(184) + LAUGH,
  wink: () => openEye(116) + closedEye(184) + SMILE,
  happy: () => closedEye(116) + closedEye(184) + LAUGH,
  calm: () => closedEye(116) + closedEye(184) + SMILE,
}

const SMILE = `<path d="M139 184C144 192 156 192 161 184" fill="none" stroke="${INK}" stroke-width="4.5" stroke-linecap="round"/>`

const LAUGH = `<path d="M136 181C142 185 158 185 164 181C164 196 158 203 150 203C142 203 136 196 136 181Z" fill="#8E3B2F"/>
  <path d="M142 197C146 192 154 192 158 197C156 201 153 203 150 203C147 203 144 201 142 197Z" fill="#F28B7D"/>`

function drawFace(face) {
  return `<g fill="#F79C7E" opacity="0.55"><ellipse cx="91" cy="190" rx="14" ry="9"/><ellipse cx="209" cy="190" rx="14" ry="9"/></g>
    ${FACES[face]()}`
}

function openEye(x) {
  return `<ellipse cx="${x}" cy="167" rx="11.5" ry="15" fill="${INK}"/>
    <circle cx="${x - 3.5}" cy="161" r="4.8" fill="#FFFFFF"/><circle cx="${x + 4}" cy="174" r="2.4" fill="#FFFFFF" opacity="0.7"/>`
}

function closedEye(x) {
  return `<path d="M${x - 12} 171C${x - 8} 158 ${x + 8} 158 ${x + 12} 171" fill="none" stroke="${INK}" stroke-width="5" stroke-linecap="round"/>`
}

function drawTorso({ hem }) {
  return `<path fill="url(#top)" d="M114 236C122 222 178 222 186 236C194 254 197 284 196 302C196 314 104 314 104 302C103 284 106 254 114 236Z"/>
    ${hem ? `<path fill="none" stroke="${hem}" stroke-width="9" stroke-linecap="round" d="M109 303C130 311 170 311 191 303"/>` : ''}`
}

/** An arm bends through its elbow; the sleeve covers the part of it that the outfit says. */
function drawArm({ sleeve, sleeveShade, sleeveLength = 0.55 }, shoulder, elbowAndHand) {
  const whole = points(`${shoulder} ${elbowAndHand}`)
  return `${limb(whole, 26, GRAIN.plain, GRAIN.shade)}
    ${sleeveLength ? limb(firstPart(whole, sleeveLength), 31, sleeve, sleeveShade) : ''}
    ${drawHand(whole[2])}`
}

function drawLeg(
  { trousers, trousersShade, trousersLength = 0.8, shoe, sole = '#FFFFFF' },
  hip,
  kneeAndFoot,
  turn,
) {
  const whole = points(`${hip} ${kneeAndFoot}`)
  const [x, y] = whole[2]
  return `${limb(whole, 28, GRAIN.plain, GRAIN.shade)}
    ${limb(firstPart(whole, trousersLength), 36, trousers, trousersShade)}
    <g transform="translate(${x} ${y}) rotate(${turn})">
      <path fill="${sole}" d="M-24 12C-25 22 -20 24 0 24C20 24 25 22 24 12Z"/>
      <path fill="${shoe}" d="M-23 15C-25 -2 -14 -11 0 -11C14 -11 25 -2 23 15C12 18 -12 18 -23 15Z"/>
    </g>`
}

/** A round limb: its darker side shows along the lower right edge. */
function limb([from, over, to], width, colour, shade) {
  const path = (dx, dy, start = dx) =>
    `M${from[0] + start} ${from[1] + dy}Q${over[0] + dx} ${over[1] + dy} ${to[0] + dx} ${to[1] + dy}`
  const stroke = `fill="none" stroke-linecap="round" stroke-linejoin="round"`
  return `<path ${stroke} d="${path(0, 0)}" stroke="${shade}" stroke-width="${width}"/>
    <path ${stroke} d="${path(-2, -1.5, from[0] < 150 ? 3 : -3)}" stroke="${colour}" stroke-width="${width - 5}"/>`
}

const drawHand = ([x, y]) =>
  `<circle cx="${x}" cy="${y}" r="16" fill="${GRAIN.shade}"/>
  <circle cx="${x - 1.5}" cy="${y - 1.5}" r="14" fill="${GRAIN.plain}"/>`

const points = (text) => text.split(' ').map((point) => point.split(',').map(Number))

/** The curve from its start to a part of its way. */
function firstPart([from, over, to], part) {
  const between = (a, b) => a.map((value, axis) => value + (b[axis] - value) * part)
  const [first, second] = [between(from, over), between(over, to)]
  return [from, first, between(first, second)]
}
