/*
 * Sorts the distinct colours of a picture into at most 256 groups and writes one byte per pixel
 * that names its group. The pixels are four bytes each, with opacity last; equal ones are counted
 * together, the groups are split until there are enough, and each group is averaged into one
 * palette colour. The order of the groups must not change on the way, because a group's index is
 * both the byte in the rows and the place in PLTE and tRNS.
 */
import { crc32, deflateSync } from 'node:zlib'

const COLOURS = 256
const CHANNELS = [0, 1, 2, 3]

/** Writes a PNG of at most 256 colours, a third of the size of one with all its shades. */
export function smallPng(pixels, width, height) {
  const boxes = chooseColours(countColours(pixels))
  const indexOf = new Map(boxes.flatMap((box, index) => box.map(({ key }) => [key, index])))
  const palette = boxes.map(averageOf)
  // Each row begins with a byte that names its filter: none.
  const rows = Buffer.alloc((width + 1) * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      rows[y * (width + 1) + x + 1] = indexOf.get(pixels.readUInt32BE((y * width + x) * 4))
    }
  }
  const size = Buffer.alloc(13)
  size.writeUInt32BE(width, 0)
  size.writeUInt32BE(height, 4)
  // Eight bits per pixel, each an index into the palette.
  size.set([8, 3, 0, 0, 0], 8)
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', size),
    chunk('PLTE', Buffer.from(palette.flatMap((colour) => colour.slice(0, 3)))),
    chunk('tRNS', Buffer.from(palette.map((colour) => colour[3]))),
    chunk('IDAT', deflateSync(rows, { level: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function countColours(pixels) {
  const counts = new Map()
  for (let at = 0; at < pixels.length; at += 4) {
    const key = pixels.readUInt32BE(at)
    counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  return [...counts].map(([key, count]) => ({
    key,
    count,
    channels: [key >>> 24, (key >>> 16) & 255, (key >>> 8) & 255, key & 255],
  }))
}

/** Halves the group whose colours differ most, until there are as many groups as colours. */
function chooseColours(colours) {
  const boxes = [measure(colours)]
  while (boxes.length < COLOURS) {
    const widest = boxes.reduce((one, other) => (other.weight > one.weight ? other : one))
    // No group has two different colours left, so a picture with fewer than 256 keeps them
    // exactly.
    if (widest.weight === 0) break
    const { colours: found, channel, middle } = widest
    const parts = [
      found.filter((c) => c.channels[channel] <= middle),
      found.filter((c) => c.channels[channel] > middle),
    ]
    boxes.splice(boxes.indexOf(widest), 1, ...parts.map(measure))
  }
  return boxes.map((box) => box.colours)
}

function measure(colours) {
  const ranges = CHANNELS.map((channel) => {
    const values = colours.map((colour) => colour.channels[channel])
    return [Math.min(...values), Math.max(...values)]
  })
  const spread = ranges.map(([low, high]) => high - low)
  const channel = spread.indexOf(Math.max(...spread))
  const total = colours.reduce((sum, { count }) => sum + count, 0)
  const [low, high] = ranges[channel]
  // The middle is never below low and always below high when they differ, so both halves get a
  // colour: 10 and 11 give 10. A spread of 10 over 400 pixels weighs 100 * 20 = 2000, as much as
  // 20 over 25 pixels.
  return { colours, channel, middle: (low + high - 1) / 2, weight: spread[channel] ** 2 * Math.sqrt(total) }
}

function averageOf(box) {
  const total = box.reduce((sum, { count }) => sum + count, 0)
  return CHANNELS.map((channel) =>
    Math.round(box.reduce((sum, { channels, count }) => sum + channels[channel] * count, 0) / total),
  )
}

function chunk(name, data) {
  const named = Buffer.concat([Buffer.from(name, 'latin1'), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length, 0)
  // The checksum covers name and data, the length before them only the data.
  frame.writeUInt32BE(crc32(named), 4)
  return Buffer.concat([frame.subarray(0, 4), named, frame.subarray(4)])
}
