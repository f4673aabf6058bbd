/*
 * Checks that `readSkinZip` gives back what `writeSkinZip` packed, accepts some unusual but valid
 * archives, and refuses broken ones with the expected message. Most bad archives begin as a good
 * one from `usual` or `streamed`. `change` then overwrites numbers in one of its heads, while
 * `replace` inserts or removes bytes and corrects the offsets that this moves. Each case builds
 * its archive in a function, so no case sees the changes of another.
 */
import { strFromU8, strToU8, Zip, ZipDeflate, zipSync, type Zippable } from 'fflate'
import { expect, test } from 'vitest'
import { asset, lossy, png, testPackage } from '../test-packages'
import { validateSkinPackage } from '../validate'
import { readSkinZip } from './read-skin-zip'
import { writeSkinZip } from './write-skin-zip'

const skin = testPackage({
  assets: { 'images/b.webp': asset(lossy(3, 4), 'image/webp'), 'images/a.png': asset(png(30, 40)) },
})
/**
 * It goes into archives as `skin.json`, so its `assets` must be empty, or `readPackage` refuses
 * it.
 */
const config = strToU8(JSON.stringify(testPackage()))
/**
 * With `true`, `strToU8` writes one byte a character; as UTF-8, characters from 0x80 up would
 * become two bytes.
 */
const photo = strToU8(png(30, 40, '\0'.repeat(99)), true)

const pack = (files: Zippable) => zipSync(files)
/**
 * `skin.json` comes first, so a change to a `file` or `entry` head without an index meets that
 * file and not the picture.
 */
const usual = () => pack({ 'skin.json': config, 'images/a.png': photo })

// What is read has to be validated again before it can be compared. That the bytes are equal too
// depends on the fixed `mtime` in `writeSkinZip`.
test('what was written is read again, and always gives the same archive', async () => {
  const written = await validateSkinPackage(skin)
  const archive = writeSkinZip(written)
  expect(await validateSkinPackage(await readSkinZip(archive))).toStrictEqual(written)
  expect(writeSkinZip(written)).toEqual(archive)
})

// The remark shows how two edits must agree: offset 20 of the end record says 3, and exactly three
// bytes follow it. With either one alone, `findDirectory` would refuse the archive.
test.each([
  ['files as they are', () => zipSync({ 'skin.json': config }, { level: 0 })],
  [
    'a folder, a text for people and a mark of the encoding',
    () =>
      pack({
        'images/': [new Uint8Array(), { level: 0 }],
        'README.md': photo,
        'skin.json': strToU8(`\uFEFF${strFromU8(config)}`),
      }),
  ],
  ['sizes after the files', () => streamed()],
  ['sizes after the files, without their mark', () => without(streamed(), 'descriptor')],
  ['a remark at the end', () => joined(change(usual(), ['end', 20, 2, 3]), strToU8('abc'))],
])('an archive can hold %s', async (_, archive) => {
  await validateSkinPackage(await readSkinZip(archive()))
})

// Each row holds a part of the expected message, a title and a builder. Sizes 21 and 2 ** 21 + 1
// lie just outside the limits, while 22 zero bytes pass them and fail for want of a directory.
// Where a row changes both `file` and `entry`, the two heads still agree, so the fault shows only
// in unpacking or in the checksum. In the row for nonsense, 39 is the 30 bytes of the head plus
// the nine letters of `skin.json`: the first packed byte.
test.each([
  ['ZIP 皮肤包不得超过 2 MiB', 'nothing', () => new Uint8Array(21)],
  ['ZIP 皮肤包不得超过 2 MiB', 'too much', () => new Uint8Array(2 ** 21 + 1)],
  ['ZIP 目录不完整', 'no directory', () => new Uint8Array(22)],
  ['尾部', 'something at the end', () => joined(usual(), new Uint8Array(1))],
  ['尾部', 'something at the start', () => joined(new Uint8Array(1), usual())],
  [
    '尾部',
    'many files',
    () => pack(Object.fromEntries(Array.from('abcdefghijklm', (name) => [name, photo]))),
  ],
  ['重叠或未声明数据', 'something hidden at the start', () => hide(usual(), 0)],
  ['重叠或未声明数据', 'something hidden between files', () => hide(usual(), placeOf(usual(), 'file', 1))],
  [
    'ZIP 缺少根目录 skin.json',
    'something hidden after the files',
    () => hide(usual(), placeOf(usual(), 'entry')),
  ],
  ['ZIP 缺少根目录 skin.json', 'no skin.json', () => pack({ 'images/a.png': photo })],
  ...[
    'my-skin/skin.json',
    '.DS_Store',
    '__MACOSX/',
    'images/a.PNG',
    'images/b/a.png',
    'images/../a.png',
    '图.png',
    'constructor',
  ].map((name): [string, string, () => Uint8Array] => [
    'ZIP 含非法或重复路径',
    name,
    () => pack({ 'skin.json': config, [name]: photo }),
  ]),
  ['ZIP 含非法或重复路径', 'one name twice', () => pack({ 'images/a.png': photo, 'images/A.png': photo })],
  ['ZIP 本地路径或长度不一致', 'a file with two names', () => change(usual(), ['file', 30, 1, 0x53])],
  ['ZIP 本地头与目录不一致', 'a file that is elsewhere', () => change(usual(), ['entry', 42, 4, 7])],
  ['ZIP 不支持', 'a secret', () => change(usual(), ['entry', 8, 2, 1])],
  ['ZIP 不支持', 'another way of packing', () => change(usual(), ['entry', 10, 2, 12])],
  ['ZIP 不支持', 'a later version', () => change(usual(), ['entry', 6, 2, 45])],
  ['ZIP 不支持', 'a link', () => change(usual(), ['entry', 38, 4, 0xa0000000])],
  ['ZIP 不支持', 'a link of Windows', () => change(usual(), ['entry', 38, 4, 0x400])],
  ['压缩比例超限', 'a file that claims too much', () => change(usual(), ['entry', 24, 4, 65537])],
  [
    '压缩比例超限',
    'a file that shrank too well',
    () => pack({ 'skin.json': config, 'images/a.png': new Uint8Array(2 ** 18) }),
  ],
  ['ZIP 长度声明不一致', 'two sizes', () => change(usual(), ['file', 22, 4, 7])],
  ['ZIP 数据描述符无效', 'two sizes, one after the file', () => change(streamed(), ['descriptor', 12, 4, 7])],
  [
    'ZIP 实际解压长度超限',
    'more than it says',
    () => change(usual(), ['file', 22, 4, 7], ['entry', 24, 4, 7]),
  ],
  [
    'ZIP 解压长度不一致',
    'less than it says',
    () => change(usual(), ['file', 22, 4, 999], ['entry', 24, 4, 999]),
  ],
  ['ZIP 数据损坏或校验失败', 'other bytes', () => change(usual(), ['file', 14, 4, 7], ['entry', 16, 4, 7])],
  ['ZIP 数据损坏或校验失败', 'nonsense', () => change(usual(), ['file', 39, 4, 0xffffffff])],
  ['assets 应为空', 'pictures in two places', () => pack({ 'skin.json': strToU8(JSON.stringify(skin)) })],
  ['UTF-8', 'another encoding', () => pack({ 'skin.json': Uint8Array.of(0xbe, 0xb2) })],
  ['JSON', 'a forgotten comma', () => pack({ 'skin.json': strToU8('{"a":1 "b":2}') })],
])('%s: an archive with %s', async (sentence, _, archive) => {
  // `toThrow` with a string looks for it anywhere in the message, so a row may give only a
  // fragment.
  await expect(readSkinZip(archive())).rejects.toThrow(sentence)
})

const HEADS = { file: 0x04034b50, entry: 0x02014b50, end: 0x06054b50, descriptor: 0x08074b50 }

type Head = keyof typeof HEADS

/** Where a part of the archive begins. */
function placeOf(archive: Uint8Array, head: Head, index = 0): number {
  // Offsets count from the start of the buffer, so the archive must begin there and not be a view
  // into a larger one.
  const view = new DataView(archive.buffer)
  // Four bytes are read at each place, so the last three can't begin a head: 22 bytes give the
  // places 0 to 18.
  const places = Array.from({ length: archive.length - 3 }, (_, at) => at)
  return places.filter((at) => view.getUint32(at, true) === HEADS[head])[index]!
}

/** Writes other numbers into an archive: in which part, how far from its beginning, how many bytes, and what. */
function change(archive: Uint8Array, ...changes: [head: Head, at: number, length: number, value: number][]) {
  for (const [head, at, length, value] of changes) {
    // The search runs again for each change, and the writing happens in the caller's array.
    const place = placeOf(archive, head) + at
    // Lowest byte first, as ZIP stores numbers: 0x400 in four bytes becomes 00 04 00 00. The array
    // keeps only the low eight bits of each shifted value.
    for (let index = 0; index < length; index++) archive[place + index] = value >>> (8 * index)
  }
  return archive
}

/** Puts a byte into the archive, or takes some out, and has its directory tell so. */
function replace(archive: Uint8Array, at: number, removed: number, added: Uint8Array) {
  const changed = joined(archive.subarray(0, at), added, archive.subarray(at + removed))
  const view = new DataView(changed.buffer)
  const shift = (place: number) => {
    // Only what lies at or behind the edit moves. For a byte put in at 0, a file's start of 0
    // becomes 1, which leaves a gap that `unpack` finds.
    const before = view.getUint32(place, true)
    if (before >= at) view.setUint32(place, before + added.length - removed, true)
  }
  // Offset 16 of the end record holds the start of the directory, and offset 42 of an entry the
  // start of its file.
  shift(placeOf(changed, 'end') + 16)
  // Past the last entry `placeOf` gives undefined, which ends the loop. An entry is never at place
  // 0, since files stand before it.
  for (let index = 0; placeOf(changed, 'entry', index); index++) shift(placeOf(changed, 'entry', index) + 42)
  return changed
}

const hide = (archive: Uint8Array, at: number) => replace(archive, at, 0, Uint8Array.of(7))
/**
 * Takes out the four bytes of the mark, so that the checksum and sizes follow the packed bytes
 * directly, a form that `locate` accepts too.
 */
const without = (archive: Uint8Array, head: Head) =>
  replace(archive, placeOf(archive, head), 4, new Uint8Array())

function joined(...pieces: Uint8Array[]) {
  return Uint8Array.from(pieces.flatMap((piece) => [...piece]))
}

/** Packed by somebody who learns the sizes only at the end. */
function streamed() {
  const pieces: Uint8Array[] = []
  // `ZipDeflate` works synchronously, so all pieces are there once `end` returns.
  const archive = new Zip((_, piece) => pieces.push(piece))
  const file = new ZipDeflate('skin.json')
  archive.add(file)
  file.push(config, true)
  archive.end()
  // This packer forgets to say so in the directory.
  return change(joined(...pieces), ['entry', 8, 2, 8])
}
