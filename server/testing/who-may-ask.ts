import type { OutboxAction, OutboxEntity } from '@/ledger/outbox-event'
import type { Right } from '@/ledger/rights'
import { testPackage } from '@/ledger/skins/package/test-packages'

/** What it takes to ask for something: nothing, a login, to be in the book, or a right there. */
export type Need = 'nothing' | 'login' | 'membership' | 'add or edit' | Right

const YEAR = { period_type: 'YEAR', year: 2026 }

/** One of each kind of change that a device can push. */
const PUSHED: [right: Right, OutboxAction, OutboxEntity, payload: object][] = [
  ['add', 'CREATE', 'transaction', { id: 'new', type: 'EXPENSE', amount: '5', trans_date: '2026-05-02' }],
  ['edit', 'UPDATE', 'transaction', { id: 'ours', version: 1, notes: 'changed' }],
  ['delete', 'DELETE', 'transaction', { id: 'ours' }],
  ['add', 'CREATE', 'category', { id: 'new', data: { name: '夜宵', type: 'EXPENSE' } }],
  ['edit', 'UPDATE', 'category', { id: 'ours', data: { sort_order: 5 }, base: { sort_order: 0 } }],
  ['delete', 'DELETE', 'category', { id: 'other_ours', base: seen('icon_key') }],
  ['add', 'CREATE', 'account', { id: 'new', data: { name: '零钱' } }],
  ['edit', 'UPDATE', 'account', { id: 'ours', data: { sort_order: 5 }, base: { sort_order: 0 } }],
  ['delete', 'DELETE', 'account', { id: 'other_ours', base: seen('sub_title', 'card_number', 'icon') }],
  ['edit', 'CREATE', 'account_adjust', countedBalance()],
]

const pushOf = (...[, action, entity_type, payload]: (typeof PUSHED)[number]) => ({
  sync_id: `${action} ${entity_type}`.replace(' ', '-'),
  action,
  entity_type,
  payload: { book_id: 'ours', ...payload },
  client_timestamp: 0,
})

const EVENTS = { events: PUSHED.map((pushed) => pushOf(...pushed)) }

function seen(...empty: string[]) {
  return { name: 'noodles of ours', sort_order: 0, ...Object.fromEntries(empty.map((field) => [field, ''])) }
}

function countedBalance() {
  return {
    adjustment_schema: 1,
    account_id: 'other_ours',
    currency: 'CNY',
    new_balance_minor: 500,
    expected_balance_minor: 0,
    expected_initial_minor: 0,
    result_initial_minor: 500,
    remark: '',
  }
}

/** As a device holds it that has seen a change which the server lost. */
const HELD = {
  id: 'ours',
  book_id: 'ours',
  version: 2,
  type: 'EXPENSE',
  amount: '5.00',
  currency: 'CNY',
  trans_date: '2026-05-02',
  account_id: 'ours',
}

const RECEIPT = new FormData()
RECEIPT.set('book_id', 'ours')
RECEIPT.set('files', new Blob([Buffer.from('89504e470d0a1a0a', 'hex')]))

const BILLS = new FormData()
BILLS.set('file', new Blob(['日期,收支类型,金额\n2026-05-02,支出,5']))

const DOWNLOAD = { platform: 'android', version_code: '352', user_agent: 'phone' }
const HOLDING = { symbol: '8198', name: '天天盈', asset_class: 'WEALTH', holding_units: 5, cost_price: 1 }
const INVOICE = {
  title_type: 'PERSONAL',
  name: '张三',
  tax_no: '',
  address_phone: '',
  bank_account: '',
  is_default: 0,
}
const BILL = { book_id: 'ours', merchant_name: '宽带', amount: 5, cadence: 'MONTHLY' }
const MIGRATION = { source_category_id: 'ours', target_category_id: 'other_ours' }

const DEBT = {
  month: '2026-05',
  from_user_id: 'onlooker',
  to_user_id: 'ours',
  amount: 76543.21,
  notes: '五月',
}
const WHOLE_RECEIPT = { version: 1, mode: 'SUMMARY', items: [], confirmed_paid_total: 5 }
const TICKED = { version: 1, items: [{ candidate_id: 'ours' }] }
const INVITATION = { default_role: 'editor', is_settlement_participant: 1, max_uses: 1, expire_days: 7 }

/**
 * Every route of the server but those for operators, what it takes to ask there, and the body that a request needs to
 * succeed. A query goes into the address. Whatever is asked for by its id is the family's, and has the id `ours`; what
 * belongs to nobody is named: `:id=cherry`. Last comes the status of a request that never succeeds.
 */
export const WHO_MAY_ASK: [request: string, need: Need | Need[], body?: object, status?: number][] = [
  ['GET /*', 'nothing'],
  ['GET /api/health', 'nothing'],
  ['GET /api/system/health', 'nothing'],
  ['GET /api/system/version/check?current_code=0&platform=all', 'nothing'],
  ['GET /api/system/version/history', 'nothing'],
  ['POST /api/system/version/download-track', 'nothing', DOWNLOAD],
  ['GET /download/:name', 'nothing'],

  ['GET /entrance-secret-key', 'nothing'],
  ['POST /entrance-secret-key', 'nothing'],
  ['GET /admin-console/', 'nothing'],
  ['POST /admin-console/exit', 'nothing'],
  ['GET /ledger/:id', 'nothing'],
  ['GET /ledger/:id/', 'nothing'],

  ['GET /api/v1/tools/exchange-rates', 'nothing'],
  ['GET /api/notifications/images/:name', 'nothing'],
  ['GET /api/auth/config', 'nothing'],
  ['POST /api/auth/register', 'nothing'],
  ['POST /api/auth/login', 'nothing'],
  ['POST /api/auth/login-code', 'nothing'],
  ['POST /api/auth/send-code', 'nothing'],
  ['POST /api/auth/wechat-login', 'nothing'],
  ['POST /api/auth/2fa-verify', 'nothing'],
  ['GET /api/auth/me', 'login'],
  ['GET /api/auth/invite-info', 'login'],
  ['POST /api/auth/logout', 'login'],
  ['POST /api/auth/verify-password', 'login', { password: 'noodles' }],
  ['GET /api/user/profile-stats', 'view'],
  ['GET /api/points/center', 'login'],
  ['GET /api/points/calendar?month=2026-05', 'login'],
  ['GET /api/points/transactions', 'login'],
  ['POST /api/points/sign-in', 'login'],
  ['POST /api/points/retroactive-punch', 'login', { date: '2026-05-02', use_card: false }],
  ['POST /api/points/exchange', 'login', { item_id: 'makeup_card' }],
  ['POST /api/points/ad-reward', 'login', { ticket: 'ours' }, 409],

  ['GET /api/notifications/active', 'login'],
  ['POST /api/notifications/:id/claim', 'login'],
  ['GET /api/v1/pat/token', 'login'],
  ['POST /api/v1/pat/generate', 'login', { name: 'phone' }],
  ['POST /api/v1/pat/revoke', 'login'],
  ['POST /api/v1/quick-record', 'add', { text: '昨天打车 23.5', book_id: 'ours' }],

  ['GET /api/v1/weather/current', 'login'],

  ['GET /api/invoices', 'login'],
  ['POST /api/invoices', 'login', INVOICE],
  ['PUT /api/invoices/:id', 'login', INVOICE],
  ['DELETE /api/invoices/:id', 'login'],
  ['POST /api/invoices/:id/set-default', 'login'],

  ['GET /api/v1/portfolio/vault/status', 'login'],
  ['POST /api/v1/portfolio/vault/verify-pin', 'login', { pin: '1234' }],
  ['POST /api/v1/portfolio/vault/set-pin', 'login', { pin: '5678' }],
  ['GET /api/v1/portfolio/vault/webauthn/status', 'login'],
  // Whoever asks signs for themselves what is verified here.
  ['POST /api/v1/portfolio/vault/webauthn/registration/options', 'login', {}],
  ['POST /api/v1/portfolio/vault/webauthn/registration/verify', 'login'],
  ['POST /api/v1/portfolio/vault/webauthn/authentication/options', 'login', {}],
  ['POST /api/v1/portfolio/vault/webauthn/authentication/verify', 'login'],

  ['GET /api/books', 'login'],
  ['POST /api/books', 'login', { name: '东京' }],
  ['POST /api/books/join', 'login', { invite_code: 'FAM-AUNT22' }],
  ['GET /api/books/:book_id/members', 'view'],
  ['PUT /api/books/:book_id/members/:member=aunt', 'manage', { member_alias: '姑姑' }],
  ['DELETE /api/books/:book_id/members/:member=aunt', 'manage'],
  ['POST /api/books/:book_id/invitations', 'manage', INVITATION],
  ['GET /api/books/:book_id/settlement?month=2026-05', 'view'],
  ['POST /api/books/:book_id/settle', 'add', DEBT],

  ['GET /api/accounts', 'view'],
  ['GET /api/accounts/:account/detail', 'view'],
  ['GET /api/accounts/:account/adjustment-logs', 'view'],
  ['DELETE /api/accounts/:account/adjustment-logs/:log', 'delete'],

  ['GET /api/categories', 'view'],
  ['POST /api/categories/reset-to-master', 'edit'],
  ['GET /api/categories/tags/all', 'membership'],
  ['POST /api/categories/tags/add', 'membership', { category_name: '餐饮', tag: '外卖' }],
  ['DELETE /api/categories/tags/remove?category_name=餐饮&tag=面馆', 'membership'],
  ['POST /api/categories/tags/reset-default', 'membership'],

  ['GET /api/preferences', 'membership'],
  ['PUT /api/preferences', 'membership', { hide_amount: true }],
  ['PUT /api/preferences/skin?skin_theme=cherry', 'membership'],
  ['GET /api/skins', 'login'],
  ['POST /api/skins/:id=cherry/apply', 'login'],
  ['POST /api/skins/:id=deep_ocean/exchange-points', 'login'],
  ['GET /api/skins/:id/preview', 'nothing'],
  ['GET /api/skin-studio/template.zip', 'nothing'],
  ['GET /api/skin-studio/examples', 'nothing'],
  ['GET /api/skin-studio/packages', 'login'],
  ['GET /api/skin-studio/packages/:id', 'login'],
  ...['/api', '/api/v1'].flatMap((root): [string, Need, object?][] => [
    [`POST ${root}/skin-studio/packages`, 'login', testPackage()],
    [`POST ${root}/skin-studio/packages/:id/submit`, 'login'],
    [`DELETE ${root}/skin-studio/packages/:id`, 'login'],
  ]),
  ['GET /api/preferences/scheduled-plans', 'membership'],
  ['PUT /api/preferences/scheduled-plans', 'membership', [{ id: 'rent' }]],

  ['GET /api/transactions/month?year_month=2026-05', 'view'],
  ['GET /api/transactions/search', 'view'],
  ['POST /api/transactions/action/clear-all', 'clear', { password: 'noodles' }],
  ['GET /api/transactions/export/csv?start_date=2026-05-01&end_date=2026-05-01', 'export'],
  ['GET /api/transactions/deleted', 'view'],
  ['POST /api/transactions/restore/:record=deleted_ours', 'delete'],
  ['POST /api/transactions/restore-all', 'delete'],
  ['POST /api/transactions/batch-migrate', 'edit', MIGRATION],
  ['POST /api/import/csv-upload', 'add', BILLS],
  ['POST /api/import/workspace-sample', 'add'],
  ['GET /api/analytics', 'view'],
  ['GET /api/v1/automation/stats', 'membership'],
  ['GET /api/assets/summary', 'view'],
  ['GET /api/assets/chart', 'view'],

  ['GET /api/budgets/summary?period_type=YEAR&year=2026', 'view'],
  ['POST /api/budgets/set', 'edit', { ...YEAR, amount: '5' }],
  ['POST /api/budgets/adjust', 'edit', { ...YEAR, delta: '5' }],
  ['POST /api/budgets/ai-generate', 'view', { ...YEAR, strategy: 'BALANCED' }],
  ['POST /api/budgets/ai-apply', 'edit', { ...YEAR, overall_amount: 5 }],
  ['DELETE /api/budgets/:id', 'edit'],
  ['DELETE /api/budgets/adjustments/:id', 'edit'],

  ['POST /api/v1/attachments', 'add or edit', RECEIPT],
  ['GET /api/v1/attachments/:id/content', 'view'],
  ['GET /api/v1/attachments/by-hash/:digest/content', 'view'],

  ['GET /api/v1/ai/quota', 'login'],
  ['GET /api/v1/ai/prompts', 'view'],
  ['GET /api/v1/ai/assistant-settings', 'login'],
  ['PUT /api/v1/ai/assistant-settings', 'login', { custom_prompt: '先给结论' }],
  // A draft is its owner's alone: for others it does not exist.
  ['POST /api/v1/ai/text-drafts', 'view', { book_id: 'ours', text: '昨天打车 23.5' }],
  ['GET /api/v1/ai/text-drafts/:id', 'login'],
  ['PATCH /api/v1/ai/text-drafts/:id', 'login', { version: 1, items: [] }],
  ['POST /api/v1/ai/text-drafts/:id/commit', 'login', { version: 1, items: [] }],
  ['POST /api/v1/ai/receipt-jobs', 'view', { book_id: 'ours', attachment_ids: ['ours'] }],
  ['GET /api/v1/ai/receipts/:id=receipt-ours', 'login'],
  ['PATCH /api/v1/ai/receipts/:id=receipt-ours', 'login', { version: 1, item_updates: [] }],
  ['POST /api/v1/ai/receipts/:id=receipt-ours/commit', 'login', WHOLE_RECEIPT],
  ['POST /api/v1/ai/import-jobs', 'view', { book_id: 'ours', attachment_ids: ['ours'] }],
  ['GET /api/v1/import-batches/:id=screenshot-ours', 'login'],
  ['POST /api/v1/import-batches/:id=screenshot-ours/commit', 'login', TICKED],
  ['GET /api/v1/ai/jobs/:id', 'login'],
  ['POST /api/v1/ai/jobs/:id/retry', 'login'],
  ['POST /api/v1/ai/jobs/:id/cancel', 'login'],

  ['GET /api/v1/ai/chat/sessions', 'view'],
  ['GET /api/v1/ai/chat/messages', 'view'],
  ['POST /api/v1/ai/chat/stream', 'view', { message_id: 'new', content: '这个月花了多少' }],
  ['POST /api/v1/ai/chat/commit-card', 'add', { message_id: 'ours' }],
  ['DELETE /api/v1/ai/chat/sessions/:id/clear', 'view'],

  // Each asks for their own device, and it signs what they send.
  ['POST /api/v1/encrypted/devices', 'login'],
  ['GET /api/v1/encrypted/books/:book_id/state', 'view'],
  ['POST /api/v1/encrypted/books/:book_id/keys', 'clear'],
  ['POST /api/v1/encrypted/books/:book_id/revoke', 'clear'],
  ['POST /api/v1/encrypted/books/:book_id/packets', 'view'],
  ['GET /api/v1/encrypted/books/:book_id/packets?since_seq=0&limit=100', 'view'],

  ['GET /api/v1/insights', 'view'],
  ['GET /api/v1/subscriptions', 'view'],
  ['GET /api/v1/subscriptions/quota', 'view'],
  ['POST /api/v1/subscriptions', 'edit', BILL],
  ['POST /api/v1/subscriptions/ai-detect', 'edit', { book_id: 'ours' }],
  ['PATCH /api/v1/subscriptions/:id', 'edit', { action: 'pause', version: 1 }],
  ['DELETE /api/v1/subscriptions/:id', 'edit'],

  ['GET /api/v1/portfolio/summary', 'membership'],
  ['POST /api/v1/portfolio/refresh', 'membership'],
  ['GET /api/v1/portfolio/quote-preview?symbol=501206', 'membership'],
  ['POST /api/v1/portfolio/holdings', 'membership', HOLDING],
  ['PUT /api/v1/portfolio/holdings/:id', 'membership', { name: '天天盈' }],
  ['DELETE /api/v1/portfolio/holdings/:id', 'membership'],
  ['POST /api/v1/portfolio/holdings/:id/topup', 'membership', { amount: 5 }],
  ['POST /api/v1/portfolio/holdings/:id/redeem', 'membership', { redeem_units: 5 }],

  ['GET /api/sync/delta', 'view'],
  ['GET /api/sync/bootstrap', 'view'],
  ['GET /api/sync/financial-checkpoint', 'view'],
  ['POST /api/sync/recovery-snapshot', 'view', { transaction_ids: ['ours'] }],
  ['POST /api/sync/mutation-status', 'view', EVENTS],
  ['POST /api/sync/cancel-mutations', 'view', EVENTS],
  ['GET /api/sync/past?known=lost', 'view'],
  [
    'POST /api/sync/past/entries',
    'add',
    { category: [{ id: 'new', data: { name: '夜宵', type: 'EXPENSE' } }], account: [] },
  ],
  ['POST /api/sync/past/wanted', 'view', { records: [HELD] }],
  ['POST /api/sync/past/records', 'add', { records: [HELD] }],
  ...PUSHED.flatMap((pushed): [string, Need, object][] =>
    ['POST /api/sync/batch-push', 'POST /api/sync/batch-push-conditional'].map((request) => [
      request,
      pushed[0],
      { events: [pushOf(...pushed)] },
    ]),
  ),
]
