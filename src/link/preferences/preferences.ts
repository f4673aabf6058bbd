import { Failure } from '@/ledger/failure'
import { getUserKey } from '@/platform/app-storage'
import { formatApiError } from '../requests/api-errors'
import { hasStoredUser } from '../login/credentials'
import { readCopy, writeCopy } from '../copies/local-copies'
import { askServer, get, within } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'
import { scopedStorageKey } from '../copies/scoped-keys'

/** The server keeps more than this; what it sends is stored and passed on as it is. */
export interface UserPreferences {
  theme_color?: string
  /** `default` and `purple` mean that none was chosen. */
  skin_theme?: string
  sound_enabled?: boolean
  haptic_enabled?: boolean
  fast_record_mode?: boolean
  default_trans_type?: 'EXPENSE' | 'INCOME'
  default_expense_account_id?: string
  default_expense_account_name?: string
  default_income_account_id?: string
  /** 不关联账户 means none. */
  default_income_account_name?: string
  /** A list of ids, or the JSON text of one. */
  hidden_account_ids?: string[] | string
  enable_account_selection?: boolean
  month_start_day?: number
  hide_amount?: boolean
  budget_monthly?: number
  budget_currency?: string
  equipped_badge_slots?: string
  equipped_badge_revision?: number
  /** Sent with new badge slots: the revision that they replace. */
  expected_badge_revision?: number
}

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
export async function fetchPreferences(): Promise<UserPreferences> {
  if (!hasStoredUser()) return getCachedPreferences()
  try {
    const received = await askServer(bookFetch, within(5_000, get('/api/preferences')), '设置暂不可用')
    if (received) {
      writeCopy(preferencesKey(), received)
      return received
    }
  } catch {
    // The last known ones will do.
  }
  return getCachedPreferences()
}

/** Throws an error with the reply's `status` and its `details` when the server refuses. */
export async function updatePreferences(patch: UserPreferences): Promise<UserPreferences> {
  const request = { method: 'PUT', body: JSON.stringify(patch) }
  const reply = await bookFetch('/api/preferences', request, '账号或账本已切换，取消旧设置响应')
  if (!reply.ok) {
    const body = await reply.json().catch(() => ({}))
    const refusal = new Failure(formatApiError(body, '更新设置失败'))
    throw Object.assign(refusal, { status: reply.status, details: body?.detail ?? body?.error })
  }
  const updated: UserPreferences = await reply.json()
  if (updated) writeCopy(preferencesKey(), updated)
  return updated
}
