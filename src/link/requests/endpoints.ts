import { serverPath, withQuery } from './addresses'
import { askServer, detailOr, get, post, within } from './ask-server'
import { bookFetch } from './book-fetch'
import { apiFetch } from './request'

// What is asked of the server, and what the person reads when it refuses.

export const fetchAccountDetail = (id: string) =>
  askServer(bookFetch, get(serverPath`/api/accounts/${id}/detail`), '获取账户详情失败')

export function fetchAccountTransactions(id: string, year?: number, month?: number) {
  const path = withQuery(serverPath`/api/accounts/${id}/transactions`, { year, month })
  return askServer(bookFetch, get(path), '获取账户流水失败')
}

// A skin is worn on this device at once, whatever the server says to it.

export const applySkin = (skinId: string) =>
  askServer(apiFetch, within(10_000, post(serverPath`/api/skins/${skinId}/apply`)), detailOr('佩戴装扮失败'))

/** Notes the skin among the user's preferences, and tells whether the server has taken it. */
export async function saveSkinTheme(skinId: string): Promise<boolean> {
  const options = { method: 'PUT', signal: AbortSignal.timeout(10_000) }
  return (await bookFetch(serverPath`/api/preferences/skin?skin_theme=${skinId}`, options)).ok
}
