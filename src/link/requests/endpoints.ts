import { announce } from '@/platform/events'
import { serverPath, withQuery } from './addresses'
import { askServer, detailOr, get, post } from './ask-server'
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

export async function applySkin(skinId: string) {
  localStorage.setItem('cq_skin_theme', skinId)
  const request = post(serverPath`/api/skins/${skinId}/apply`)
  const reply = await askServer(apiFetch, request, detailOr('佩戴装扮失败'))
  announce('skin:changed', { skinTheme: skinId })
  return reply
}

/** Notes the skin among the user's preferences, and tells whether the server has taken it. */
export async function saveSkinTheme(skinId: string): Promise<boolean> {
  localStorage.setItem('cq_skin_theme', skinId)
  try {
    const path = serverPath`/api/preferences/skin?skin_theme=${skinId}`
    return (await bookFetch(path, { method: 'PUT' })).ok
  } finally {
    announce('skin:changed', { skinTheme: skinId })
  }
}
