import { ensureSession, runInSessionQueue, withSessionStore } from './session'
import { pastKey } from './store/meta-keys'

/** The past of the server under which this device has last agreed with it about a book, perhaps with a mark before it. */
export const rememberedPast = (bookId: string): string | undefined =>
  ensureSession().metadata.get(pastKey(bookId))

/** The same, though another page may have written it just now. */
export const readPast = (bookId: string) =>
  withSessionStore((store) =>
    store.trackedTransaction(['meta'], 'readonly', ({ meta }) => meta.value(pastKey(bookId))),
  )

export const rememberPast = (bookId: string, past: string) =>
  runInSessionQueue((store) =>
    store.trackedTransaction(['meta'], 'readwrite', async ({ meta }) => meta.set(pastKey(bookId), past)),
  )
