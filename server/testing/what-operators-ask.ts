import type { OperatorNeed } from '../requests/serve'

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

/**
 * Every route for operators, what they need there, and the body that a request needs to succeed, as in `who-may-ask.ts`.
 * While locked, an answer shows neither amounts nor notes nor phone numbers.
 */
export const WHAT_OPERATORS_ASK: [request: string, need: OperatorNeed, body?: object][] = [
  ['GET /api/admin/auth/privacy-status', 'operator'],
  ['POST /api/admin/auth/unlock-privacy', 'operator', { code: 'noodles' }],
  ['POST /api/admin/auth/lock-privacy', 'operator'],
  ['GET /api/admin/cockpit?time_range=all', 'operator'],
  ['GET /api/admin/books', 'operator'],
  ['GET /api/admin/skin-studio/packages', 'operator'],
  ['POST /api/admin/skin-studio/packages/:id/review', 'operator', { action: 'disable' }],
  ['GET /api/admin/transactions?keyword=note', 'operator'],
  ['GET /api/admin/users/search', 'operator'],
  ['GET /api/admin/users/:user/dashboard?month=2026-06', 'operator'],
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
  ['GET /api/admin/push-notifications', 'operator'],
  ['POST /api/admin/push-notifications', 'operator', MESSAGE],
  ['POST /api/admin/push-notifications/upload-image', 'operator', IMAGE],
  ['POST /api/admin/push-notifications/:id=waiting/cancel', 'operator'],
  ['POST /api/admin/push-notifications/:id/resend', 'operator'],
  ['DELETE /api/admin/push-notifications/:id', 'operator'],
]
