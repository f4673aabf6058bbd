// Draws the logo, the wallpapers, the companion and the share icons into public/. Run by hand after a change of the drawings:
//   node scripts/draw-pictures.mjs
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from '@playwright/test'
import { drawCompanion } from './pictures/companion.mjs'
import { iconFile } from './pictures/icon-file.mjs'
import { logo, maskableIcon, touchIcon } from './pictures/logo.mjs'
import { companions } from './pictures/poses.mjs'
import { shareIcons } from './pictures/share-icons.mjs'
import { smallPng } from './pictures/small-png.mjs'
import { wallpapers } from './pictures/wallpapers.mjs'
import { findBrowser, root } from './prepare.mjs'

/**
 * One page serves every render below, and the calls to it run one after the other.
 */
const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage()

save('logo.svg', logo)
save('logo.png', await render(logo, 512))
// An icon file holds several sizes: 16, 32 and 48 pixels here, each rendered from the drawing and
// not scaled from another.
save('favicon.ico', iconFile([await render(logo, 16), await render(logo, 32), await render(logo, 48)]))
save('icons/icon-192.png', await render(logo, 192))
save('icons/icon-512.png', await render(logo, 512))
save('icons/maskable-512.png', await render(maskableIcon, 512))
save('icons/apple-touch-180.png', await render(touchIcon, 180))

for (const [skin, drawing] of Object.entries(wallpapers)) save(`assets/skins/wallpapers/${skin}.svg`, drawing)

for (const [name, drawing] of Object.entries(shareIcons)) {
  save(`assets/share_icons/${name}.png`, await render(drawing, 120))
}

for (const [skin, { outfit, frames, rest, movement }] of Object.entries(companions)) {
  // The resting pose stands for the skin itself; the poses of its movement go into separate
  // frames.
  save(`assets/skins/${skin}.png`, await render(drawCompanion(outfit, rest), 240, 320))
  for (const [index, pose] of movement.entries()) {
    const picture = await render(drawCompanion(outfit, pose), 240, 320)
    // Frames count from 1: the pose at index 0 is saved with the ending `_01`.
    save(`assets/skins/frames/${frames}_0${index + 1}.png`, picture)
  }
}

await browser.close()

/**
 * The inner function runs in the page and can't see this module, so all it needs is passed in as
 * an array. Without a height the picture is square.
 */
async function render(svg, width, height = width) {
  const pixels = await page.evaluate(
    async ([source, w, h]) => {
      const picture = new Image(w, h)
      // Unescaped, the `#` of a colour would end the data URL early.
      picture.src = `data:image/svg+xml,${encodeURIComponent(source)}`
      // An image that isn't loaded yet would leave the canvas empty.
      await picture.decode()
      const canvas = new OffscreenCanvas(w, h).getContext('2d')
      canvas.drawImage(picture, 0, 0, w, h)
      return [...canvas.getImageData(0, 0, w, h).data]
    },
    [svg, width, height],
  )
  // The numbers are red, green, blue and alpha in turn, row by row, and tell nothing of the
  // picture's shape, so both sides go along.
  return smallPng(Buffer.from(pixels), width, height)
}

function save(name, content) {
  const path = join(root, 'public', name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}
