// A sprout that grows out of a line of the ledger.

const sprout = `<path d="M256 382C252 330 252 296 258 262" fill="none" stroke="url(#gold)" stroke-width="27" stroke-linecap="round"/>
  <path fill="url(#gold)" d="M250 296C226 236 168 212 112 226C118 288 176 330 250 296Z"/>
  <path fill="url(#gold)" d="M264 252C256 172 314 114 404 118C406 204 346 264 264 252Z"/>
  <path d="M154 250C188 258 220 274 246 292M362 156C324 176 292 208 268 246" fill="none" stroke="#5A2B08" stroke-width="9" stroke-linecap="round" opacity="0.55"/>
  <path d="M144 388H368" stroke="#FFC83D" stroke-width="27" stroke-linecap="round"/>`

const colours = `<defs>
    <linearGradient id="tile" x2="0.5" y2="1"><stop stop-color="#5B2A0A"/><stop offset="1" stop-color="#341503"/></linearGradient>
    <linearGradient id="gold" gradientUnits="userSpaceOnUse" x1="150" y1="110" x2="330" y2="400"><stop stop-color="#FFE08A"/><stop offset="1" stop-color="#FBB324"/></linearGradient>
  </defs>`

/** @param corners how round the tile is; without corners it fills the square, and the system cuts its own shape. */
const tile = (corners, size) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">
  ${colours}
  <rect width="512" height="512" rx="${corners}" fill="url(#tile)"/>
  <g transform="translate(256 256) scale(${size}) translate(-256 -256)">
  ${sprout}
  </g>
</svg>
`

export const logo = tile(120, 1.14)
export const touchIcon = tile(0, 1.04)
/** What stands outside the inner four fifths may be cut off. */
export const maskableIcon = tile(0, 0.88)
