/** The package in an archive, which still has to be validated. */
export async function readSkinZip(bytes: Uint8Array): Promise<unknown> {
  throw new Error('not written yet', { cause: bytes })
}
