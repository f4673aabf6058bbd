import { Blob as StoredBlob } from 'node:buffer'
import { vi } from 'vitest'
import type { StoredRecords } from '@/storage/store/stored-records'
import { importRecoveryPackage } from './package/kept-packages'
import type { Sidecar } from './package/recovery-package'
import { createRecoveryPackage } from './package/write-package'

// What a phone finds after another one was lost: a package.

/** The database keeps pictures, and each of them can be read. */
export function takePictures() {
  vi.stubGlobal('Blob', StoredBlob)
  vi.stubGlobal('Image', ReadPicture)
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:picture')
}

class ReadPicture {
  onload?: () => void
  naturalWidth = 500
  naturalHeight = 500
  set src(_: string) {
    queueMicrotask(() => this.onload?.())
  }
}

/** What somebody's phone held, as the text of a package with its digest. */
export async function packPhone(userId: string, held: StoredRecords, sidecars: Sidecar[] = []) {
  const { text } = await createRecoveryPackage(userId, held, sidecars, { encrypted: false, guard: () => {} })
  const content = await text.text()
  const id: string = JSON.parse(content).integrity.digest
  return { id, keep: () => importRecoveryPackage(content, id) }
}
