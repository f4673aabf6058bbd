import { DEFAULT_AI_PRICING_RULES } from '@/ledger/assistant/pricing'
import type { OperatorNeed } from '../requests/serve'
import { packageForm } from './package-form'

const PROVIDER = {
  name: 'small',
  provider_type: 'ollama',
  base_url: 'http://127.0.0.1:9',
  model: '',
  api_key: 'sk-noodles',
  capabilities: [],
  enabled: true,
}

const IMAGE = new FormData()
IMAGE.set('file', new Blob([Buffer.from('89504e470d0a1a0a', 'hex')]))

const MESSAGE = {
  title: '月底了',
  content: '看看账单',
  category: 'REMINDER',
  target_type: 'ALL',
  scheduled_at: null,
  reward_type: 'NONE',
  reward_points: 0,
  reward_ai_points: 0,
  reward_expire_days: 7,
}

const QUOTE_JOB = { job_name: '美股', interval_minutes: 30 }

const RELEASE = {
  version_code: 352,
  version_name: 'v2.0.137',
  platform: 'android',
  file_size: '',
  title: '',
  download_url: '/download/hehe.apk',
  backup_download_url: '',
  release_notes: '',
  is_force: 0,
  is_published: 0,
}

export const SMS_BY_MOCK = {
  enabled: true,
  provider: 'mock' as const,
  access_key_id: '',
  access_key_secret: '',
  sign_name: '',
  template_code: '',
  login_template_code: '',
  webhook_url: '',
  expire_seconds: 300,
}

/**
 * Every route for operators, what they need there, the body that a request needs to succeed, and the status that it gets if
 * that is not 200, as in `who-may-ask.ts`.
 * While locked, an answer shows neither amounts nor notes nor phone numbers.
 */
export const WHAT_OPERATORS_ASK: [request: string, need: OperatorNeed, body?: object, usual?: number][] = [
  ['GET /api/admin/auth/privacy-status', 'operator'],
  ['POST /api/admin/auth/unlock-privacy', 'operator', { code: 'noodles' }],
  ['POST /api/admin/auth/lock-privacy', 'operator'],
  ['GET /api/admin/2fa/status', 'operator'],
  ['POST /api/admin/2fa/setup', 'unlocked'],
  ['POST /api/admin/2fa/toggle', 'unlocked', { enabled: false }],
  ['GET /api/admin/system/web-entry', 'operator'],
  ['POST /api/admin/system/web-entry', 'operator'],
  ['GET /api/admin/cockpit?time_range=all', 'operator'],
  ['GET /api/admin/books', 'operator'],
  ['GET /api/admin/skins', 'operator'],
  ['PATCH /api/admin/skins/:id=cherry/status', 'operator', { is_enabled: 0 }],
  ['GET /api/admin/skins/:id=deep_ocean/stats', 'operator'],
  ['POST /api/admin/skins/:id=deep_ocean/grant', 'operator', { user_identifier: 'aunt', reason: 'a gift' }],
  ['POST /api/admin/skins/ownership/:id=1/revoke', 'operator'],
  ['GET /api/admin/skin-studio/packages', 'operator'],
  ['POST /api/admin/skin-studio/packages/:id/review', 'operator', { action: 'disable' }],
  ['GET /api/admin/transactions?keyword=note', 'operator'],
  ['GET /api/admin/users/search', 'operator'],
  ['GET /api/admin/users/:user/dashboard?month=2026-06', 'operator'],
  ['GET /api/admin/books/:book/members', 'operator'],
  [
    'POST /api/admin/books/:book/members',
    'unlocked',
    { user_id: 'outsider', role: 'editor', can_add: 1, can_edit: 1, can_delete: 0, can_export: 0 },
  ],
  ['DELETE /api/admin/books/:book/members/:user=onlooker', 'operator'],
  ['POST /api/admin/users', 'operator', { username: 'new', password: 'right horse', role: 'user' }],
  [
    'POST /api/admin/sub-accounts',
    'unlocked',
    { parent_user_id: 'ours', username: 'new', password: 'right horse', nickname: '' },
  ],
  ['POST /api/admin/users/:user/status', 'operator', { status: 0 }],
  ['POST /api/admin/users/:user/reset-password', 'unlocked', { new_password: 'right horse' }],
  ['DELETE /api/admin/users/:user?confirm_text=confirm', 'operator'],
  [
    'POST /api/v1/admin/ai/adjust-user-points',
    'operator',
    { user_id: 'ours', delta_points: 5000, reason: '' },
  ],
  ['GET /api/admin/invite-records', 'operator'],
  ['GET /api/admin/download-logs', 'operator'],

  ['GET /api/v1/admin/ai/providers', 'operator'],
  ['POST /api/v1/admin/ai/providers', 'unlocked', PROVIDER],
  ['PATCH /api/v1/admin/ai/providers/:provider', 'unlocked', { enabled: false }],
  ['DELETE /api/v1/admin/ai/providers/:provider', 'unlocked'],
  ['POST /api/v1/admin/ai/providers/:provider/test', 'operator', {}],
  ['POST /api/v1/admin/ai/providers/:provider/rotate-secret', 'unlocked', { api_key: 'sk-noodles' }],
  ['GET /api/v1/admin/ai/routes', 'operator'],
  ['PUT /api/v1/admin/ai/routes/:capability=insight_narration', 'unlocked', { routes: [] }],
  ['GET /api/v1/admin/ai/usage', 'operator'],
  ['GET /api/v1/admin/ai/logs', 'operator'],
  ['POST /api/v1/admin/ai/kill-switch', 'operator', { enabled: true }],
  ['GET /api/v1/admin/ai/stats', 'operator'],
  ['POST /api/v1/admin/ai/rate-config', 'operator', { points_per_cny: 5000, profit_margin_pct: 100 }],
  ['GET /api/v1/admin/ai/pricing-rules', 'operator'],
  ['POST /api/v1/admin/ai/pricing-rules', 'operator', DEFAULT_AI_PRICING_RULES],
  ['GET /api/v1/admin/ai/prompts', 'operator'],
  ['POST /api/v1/admin/ai/prompts', 'operator', { system_prompt: '' }],
  ['GET /api/admin/push-notifications', 'operator'],
  ['POST /api/admin/push-notifications', 'operator', MESSAGE],
  ['POST /api/admin/push-notifications/upload-image', 'operator', IMAGE],
  ['POST /api/admin/push-notifications/:id=waiting/cancel', 'operator'],
  ['POST /api/admin/push-notifications/:id/resend', 'operator'],
  ['DELETE /api/admin/push-notifications/:id', 'operator'],
  ['GET /api/admin/crawler/dashboard', 'operator'],
  ['GET /api/admin/crawler/logs', 'operator'],
  ['POST /api/admin/crawler/configs', 'unlocked', { ...QUOTE_JOB, job_key: 'new', is_enabled: true }],
  ['PUT /api/admin/crawler/configs/:job=gold_spot', 'unlocked', QUOTE_JOB],
  ['DELETE /api/admin/crawler/configs/:job', 'operator'],
  ['POST /api/admin/crawler/configs/:job/toggle', 'operator'],
  ['POST /api/admin/crawler/trigger/:job', 'operator'],
  ['GET /api/admin/sms/config', 'operator'],
  ['POST /api/admin/sms/config', 'unlocked', SMS_BY_MOCK],
  ['POST /api/admin/sms/test', 'unlocked', { phone: '13800000001' }],
  ['GET /api/admin/openapi/tokens', 'operator'],
  ['POST /api/admin/openapi/tokens/:token/status', 'operator', { status: 0 }],
  ['DELETE /api/admin/openapi/tokens/:token', 'operator'],
  ['GET /api/admin/versions', 'operator'],
  ['POST /api/admin/versions', 'unlocked', RELEASE],
  ['PUT /api/admin/versions/:id=1', 'unlocked', RELEASE],
  ['DELETE /api/admin/versions/:id=1', 'unlocked'],
  ['POST /api/admin/versions/upload-apk', 'unlocked', packageForm()],
  ['POST /api/admin/versions/build-local', 'unlocked', RELEASE, 422],
  ['GET /api/admin/versions/build-progress?task_id=1', 'operator', undefined, 404],
]
