// Plain tiles for the ways to share a picture: a sign each, in the manner of the tiles of banks.

const tile = (colour, sign) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40">
  <rect width="40" height="40" rx="15" fill="${colour}"/>
  ${sign}
</svg>
`

const letter = (text) =>
  `<text x="20" y="27.2" text-anchor="middle" font-family="sans-serif" font-size="20" font-weight="700" fill="#FFFFFF">${text}</text>`

const arrowIntoTray = `<path d="M20 11V23M14.5 18L20 23.5L25.5 18M11 25V27.5Q11 29 12.5 29H27.5Q29 29 29 27.5V25" fill="none" stroke="#FFFFFF" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round"/>`

export const shareIcons = {
  save_img: tile('#5D4777', arrowIntoTray),
  wechat: tile('#0A8F4A', letter('微')),
  moments: tile('#3E7CB1', letter('圈')),
  qq: tile('#0F7FC4', letter('Q')),
  qzone: tile('#B7791F', letter('空')),
}
