import { getActiveBookId } from '@/storage/active-book'
import { ask, send } from '../requests/ask'

// A skin is worn on this device at once, whatever the server says to it.

const way = { patience: 10_000 }

export const applySkin = (id: string) => ask('POST /api/skins/:id/apply', { id }, '佩戴装扮失败', way)

/** Notes the skin among the user's preferences, and tells whether the server has taken it. */
export async function saveSkinTheme(skin_theme: string): Promise<boolean> {
  const sent = { book_id: getActiveBookId(), query: { skin_theme } }
  return (await send('PUT /api/preferences/skin', sent, way)).ok
}
