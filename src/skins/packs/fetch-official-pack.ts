/*
 * Downloads an official skin archive and hands it over as a File once its SHA-256 matches the one
 * listed for the pack. The body is read piece by piece with a running size, and the checksum is
 * taken over the assembled file.
 */
import { Failure } from '@/base/failure'
import { sha256 } from '@/base/sha256'
import { SKIN_SPEC } from '@/ledger/skins/package/skin-spec'
import type { OfficialSkinPack } from '@/ledger/skins/packs/official-packs'

const LONGEST_WAIT = 15_000

/** The archive as it was made: one that was cut short or changed on its way is refused. */
export async function fetchOfficialPack(pack: OfficialSkinPack): Promise<File> {
  const pieces = await download(pack.archive).catch((error) => {
    // A Failure already has its sentence for the reader, such as the one about size. Network
    // errors, timeouts and bad statuses get the general one.
    throw error instanceof Failure
      ? error
      : new Failure('皮肤下载失败，请重试或手动导入 ZIP', { cause: error })
  })
  const file = new File(pieces, pack.archive.split('/').at(-1)!, { type: 'application/zip' })
  const isWhole = (await sha256(await file.arrayBuffer())) === pack.sha256
  if (!isWhole) throw new Failure('皮肤文件校验失败，请重新下载')
  return file
}

async function download(address: string) {
  // The time limit also covers reading the body, not just the wait for the first answer.
  const reply = await fetch(address, { credentials: 'omit', signal: AbortSignal.timeout(LONGEST_WAIT) })
  if (!reply.ok || !reply.body) throw new Error(`${address}: ${reply.status}`)
  const reader = reply.body.getReader()
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let size = 0
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    size += part.value.length
    // Counted as the pieces arrive, so a body without an end is dropped soon after the limit.
    if (size > SKIN_SPEC.maxPackageBytes) {
      void reader.cancel()
      throw new Failure('皮肤包超过 2 MiB')
    }
    pieces.push(part.value)
  }
  return pieces
}
