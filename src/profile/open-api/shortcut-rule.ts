import { ACCESS_TOKEN_PREFIX } from '@/ledger/access-tokens'
import { getApiBase } from '@/link/requests/addresses'

/** What another program sends to record a sentence. Without a token there is only room for one. */
export const quickRecordRequest = (token: string) => ({
  url: `${(getApiBase() || location.origin).replace(/\/$/, '')}/api/v1/quick-record`,
  method: 'POST',
  headers: { Authorization: `Bearer ${token || `${ACCESS_TOKEN_PREFIX}...`}` },
})

/** The request as a file that an app for shortcuts can read. */
export function shortcutRule(token: string): Blob {
  const rule = { title: '禾禾闪电记账', ...quickRecordRequest(token) }
  return new Blob([JSON.stringify(rule, null, 2)], { type: 'application/json' })
}
