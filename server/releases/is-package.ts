import { open, type FileHandle } from 'node:fs/promises'

// As ZIP archives tell what is in them: a directory, and after it a last head that says where it is.

const LAST_HEAD = Buffer.from('PK\x05\x06')
const ENTRY = 0x02014b50
const LONGEST_LAST_HEAD = 22 + 0xffff
const LARGEST_DIRECTORY = 16 * 2 ** 20

/** Whether a file is an archive with the manifest of an application. Once this is known, it is on the disk. */
export async function isPackage(path: string): Promise<boolean> {
  const file = await open(path, 'r+')
  try {
    await file.sync()
    for (const name of namesIn(await readDirectory(file))) if (name === 'AndroidManifest.xml') return true
    return false
  } finally {
    await file.close()
  }
}

async function readDirectory(file: FileHandle): Promise<Buffer> {
  const { size } = await file.stat()
  const tail = await read(file, Math.max(0, size - LONGEST_LAST_HEAD), size)
  const head = tail.subarray(Math.max(0, tail.lastIndexOf(LAST_HEAD)))
  if (head.length < 22 || !head.subarray(0, 4).equals(LAST_HEAD)) return Buffer.alloc(0)
  const [length, start] = [head.readUInt32LE(12), head.readUInt32LE(16)]
  return length > LARGEST_DIRECTORY ? Buffer.alloc(0) : read(file, start, start + length)
}

function* namesIn(directory: Buffer) {
  let at = 0
  while (at + 46 <= directory.length && directory.readUInt32LE(at) === ENTRY) {
    const [name, extra, comment] = [28, 30, 32].map((field) => directory.readUInt16LE(at + field))
    const nameEnd = at + 46 + name!
    yield directory.toString('latin1', at + 46, nameEnd)
    at = nameEnd + extra! + comment!
  }
}

async function read(file: FileHandle, start: number, end: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(end - start), 0, end - start, start)
  return buffer.subarray(0, bytesRead)
}
