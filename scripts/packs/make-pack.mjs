// Runs in the browser, which draws the picture and reads it as it would a stranger's.
import { encodeBase64 } from '@/base/base64'
import { sha256 } from '@/base/sha256'
import { skinDigest } from '@/ledger/skins/package/digest'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { writeSkinZip } from '@/ledger/skins/package/zip/write-skin-zip'
import { OFFICIAL_SKIN_PACKS } from '@/ledger/skins/packs/official-packs'
import { decodePicture } from '@/skins/library/decode-picture'
import { HEIGHT, WIDTH, newCanvas } from './canvas.mjs'
import { themes } from './themes.mjs'

/**
 * The manifest and the theme refer to the picture by this path, which is also its key among the
 * assets, so all three must agree.
 */
const BACKGROUND = 'images/background.webp'

export const packs = OFFICIAL_SKIN_PACKS.map(({ id }) => id)

/** Draws a skin and packs it. Files go back as Base64. */
export async function makePack(id) {
  // An id that isn't in the list throws here. The same id also picks the drawing module and the
  // theme.
  const { name, description } = OFFICIAL_SKIN_PACKS.find((pack) => pack.id === id)
  const { draw } = await import(`./pictures/${id}.mjs`)
  const picture = newCanvas()
  draw(picture)
  // Half the size, 800 by 400, for the separate preview file. The preview named in the manifest is
  // the full background.
  const small = newCanvas(WIDTH / 2, HEIGHT / 2)
  small.imageSmoothingQuality = 'high'
  small.drawImage(picture.canvas, 0, 0, WIDTH / 2, HEIGHT / 2)

  const candidate = {
    schema: 'hehe-skin/v1',
    manifest: {
      id,
      name,
      version: '1.0.0',
      author: '禾禾记账',
      description,
      license: 'CC-BY-4.0',
      tag: '材质与构图',
      preview: BACKGROUND,
    },
    theme: { ...themes[id], headerBgImage: BACKGROUND },
    assets: { [BACKGROUND]: { mime: 'image/webp', data: toBase64(await toWebp(picture)) } },
  }
  // Archive and digests come from what validation returns, not from the candidate, so they
  // describe the same skin.
  const skin = await validateSkinPackage(candidate, decodePicture)
  const archive = writeSkinZip(skin)
  // `sha256` covers the bytes of the zip, while `packageDigest` is taken from the skin itself.
  return {
    preview: toBase64(await toWebp(small)),
    archive: toBase64(archive),
    facts: {
      bytes: archive.length,
      sha256: await sha256(archive),
      packageDigest: await skinDigest(skin),
    },
  }
}

/**
 * Takes a context, not a canvas. The compression is lossy, so the bytes depend on the browser's
 * encoder.
 */
async function toWebp({ canvas }) {
  const file = await canvas.convertToBlob({ type: 'image/webp', quality: 0.82 })
  return new Uint8Array(await file.arrayBuffer())
}

const toBase64 = (bytes) => [...encodeBase64(bytes)].join('')
