import { serverPath } from '../requests/addresses'
import { askServer, detailOr, post, within } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { apiFetch } from '../requests/request'

// A skin is worn on this device at once, whatever the server says to it.

export const applySkin = (skinId: string) =>
  askServer(apiFetch, within(10_000, post(serverPath`/api/skins/${skinId}/apply`)), detailOr('佩戴装扮失败'))

/** Notes the skin among the user's preferences, and tells whether the server has taken it. */
export async function saveSkinTheme(skinId: string): Promise<boolean> {
  const options = { method: 'PUT', signal: AbortSignal.timeout(10_000) }
  return (await bookFetch(serverPath`/api/preferences/skin?skin_theme=${skinId}`, options)).ok
}
