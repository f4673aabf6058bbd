import { Failure } from '@/base/failure'
import { captureIdentity, type SessionIdentity } from '@/storage/identity'
import { withQuery } from './addresses'
import { apiFetch } from './request'
import { reserveFor } from './session-fetch'

export type MetadataList = 'categories' | 'accounts'

/** Counts this page's writes to the lists of `<user>:<book>:<list>`: a list asked for before a write is out of date. */
export const metadataMutationCounters = new Map<string, number>()

let refreshMetadata: (list: MetadataList) => Promise<void> = async () => {}

export function setMetadataRefreshHandler(handler: typeof refreshMetadata) {
  refreshMetadata = handler
}

/** Like `sessionFetch`, for what belongs to a book: the active one, unless the path names another. */
export async function bookFetch(
  path: string,
  options: RequestInit = {},
  switched?: string,
): Promise<Response> {
  const identity = captureIdentity()
  if (!identity.bookId) throw new Failure('尚未选择本机账本')
  const named = new URL(path, 'http://server').searchParams.get('book_id')
  const address = named === null ? withQuery(path, { book_id: identity.bookId }) : path
  const changedList = changedListOf(path, options)
  if (changedList) countChange(identity, changedList)

  const reply = await apiFetch(address, options)
  if (changedList && reply.ok) refreshBeforeReading(reply, changedList, identity)
  reserveFor(identity, reply, switched)
  const answered = reply.headers.get('X-CoinQuill-Book-ID')
  if (answered && answered !== (named ?? identity.bookId)) throw new Failure('响应账本与请求不一致')
  return reply
}

/** Whoever reads that a category or an account was changed finds the change on the device. */
function refreshBeforeReading(reply: Response, list: MetadataList, identity: SessionIdentity) {
  const readJson = reply.json.bind(reply)
  reply.json = async () => {
    const body = await readJson()
    countChange(identity, list)
    await refreshMetadata(list)
    return body
  }
}

function changedListOf(path: string, { method = 'GET' }: RequestInit): MetadataList | undefined {
  const isRead = /^(GET|HEAD)$/i.test(method)
  return isRead ? undefined : (/^\/api\/(categories|accounts)(?=[/?]|$)/.exec(path)?.[1] as MetadataList)
}

function countChange({ userId, bookId }: SessionIdentity, list: MetadataList) {
  const key = `${userId}:${bookId}:${list}`
  metadataMutationCounters.set(key, (metadataMutationCounters.get(key) ?? 0) + 1)
}
