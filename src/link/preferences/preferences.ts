import { getUserKey } from '@/platform/app-storage'
import type { UserPreferences } from '@/protocol/preferences'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity } from '@/storage/identity'
import { hasStoredUser } from '../login/credentials'
import { readCopy, writeCopy } from '../copies/local-copies'
import { ask } from '../requests/ask'
import { requestKey, shareInFlight } from '../requests/share-in-flight'
import { scopedStorageKey } from '../copies/scoped-keys'

const DEFAULTS: UserPreferences = {
  theme_color: '#3C2A56',
  skin_theme: 'amber',
  sound_enabled: true,
  haptic_enabled: true,
  fast_record_mode: false,
  default_expense_account_name: '微信',
  budget_monthly: 0,
  budget_currency: 'CNY',
}

const preferencesKey = () => scopedStorageKey('cq_user_preferences')

export function getCachedPreferences(): UserPreferences {
  const copy = getUserKey() === 'guest' ? undefined : readCopy<UserPreferences>(preferencesKey())
  return { ...DEFAULTS, ...copy }
}

/** The server's preferences, or the last known ones when it doesn't answer soon. */
export const fetchPreferences = async (): Promise<UserPreferences> =>
  (await askForPreferences()) ?? getCachedPreferences()

/** Rises when a change leaves and when its answer comes: what was asked for before may not know of it. */
let changes = 0

/** What the server says now, or nothing. A copy kept here is not its word, nor is an answer that a change overtook. */
export const askForPreferences = async (): Promise<UserPreferences | undefined> =>
  hasStoredUser()
    ? shareInFlight(requestKey('preferences', captureIdentity(), changes), receivePreferences)
    : undefined

async function receivePreferences(): Promise<UserPreferences | undefined> {
  const before = changes
  try {
    const sent = { book_id: getActiveBookId() }
    const received = await ask('GET /api/preferences', sent, '设置暂不可用', { patience: 5_000 })
    if (!received || before !== changes) return undefined
    writeCopy(preferencesKey(), received)
    return received
  } catch {
    return undefined
  }
}

export async function updatePreferences(body: UserPreferences): Promise<UserPreferences> {
  changes++
  const sent = { book_id: getActiveBookId(), body }
  const switched = '账号或账本已切换，取消旧设置响应'
  const updated = await ask('PUT /api/preferences', sent, '更新设置失败', { switched })
  changes++
  if (updated) writeCopy(preferencesKey(), updated)
  return updated
}
