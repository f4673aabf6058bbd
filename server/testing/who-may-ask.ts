/** Whom a route can be for. Each circle lies within the one before it. */
export const CIRCLES = ['anyone', 'people', 'members', 'editors'] as const

const YEAR = { period_type: 'YEAR', year: 2026 }

const event = (action: string, payload: object) => ({
  sync_id: action,
  action,
  entity_type: 'transaction',
  payload: { book_id: 'ours', ...payload },
  client_timestamp: 0,
})

const EVENTS = {
  events: [
    event('CREATE', { id: 'new', type: 'EXPENSE', amount: '5', trans_date: '2026-05-02' }),
    event('UPDATE', { id: 'ours', version: 1, notes: 'changed' }),
    event('DELETE', { id: 'ours' }),
  ],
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
const MIGRATION = { source_category_id: 'ours', target_category_id: 'other_ours' }

/**
 * Every route of the server, whom it is for, and the body that a request needs to succeed. A query goes into the address.
 * Whatever is asked for by its id is the family's, and has the id `ours`; what belongs to nobody is named: `:id=cherry`.
 */
export const WHO_MAY_ASK: [request: string, circle: (typeof CIRCLES)[number], body?: object][] = [
  ['GET /*', 'anyone'],
  ['GET /api/health', 'anyone'],
  ['GET /api/system/health', 'anyone'],
  ['GET /api/system/version/check?current_code=0&platform=all', 'anyone'],
  ['GET /api/system/version/history', 'anyone'],
  ['POST /api/system/version/download-track', 'anyone', DOWNLOAD],

  ['GET /api/v1/tools/exchange-rates', 'anyone'],
  ['GET /api/auth/config', 'anyone'],
  ['POST /api/auth/register', 'anyone'],
  ['POST /api/auth/login', 'anyone'],
  ['POST /api/auth/login-code', 'anyone'],
  ['POST /api/auth/send-code', 'anyone'],
  ['POST /api/auth/wechat-login', 'anyone'],
  ['GET /api/auth/me', 'people'],
  ['POST /api/auth/logout', 'people'],
  ['POST /api/auth/verify-password', 'people', { password: 'noodles' }],
  ['GET /api/user/profile-stats', 'members'],
  ['GET /api/points/center', 'people'],
  ['POST /api/points/sign-in', 'people'],

  ['GET /api/notifications/active', 'people'],
  ['POST /api/notifications/:id/claim', 'people'],
  ['GET /api/v1/weather/current', 'people'],

  ['GET /api/invoices', 'people'],
  ['POST /api/invoices', 'people', INVOICE],
  ['PUT /api/invoices/:id', 'people', INVOICE],
  ['DELETE /api/invoices/:id', 'people'],
  ['POST /api/invoices/:id/set-default', 'people'],

  ['GET /api/v1/portfolio/vault/status', 'people'],
  ['POST /api/v1/portfolio/vault/verify-pin', 'people', { pin: '1234' }],
  ['POST /api/v1/portfolio/vault/set-pin', 'people', { pin: '5678' }],
  ['GET /api/v1/portfolio/vault/webauthn/status', 'people'],
  // Whoever asks signs for themselves what is verified here.
  ['POST /api/v1/portfolio/vault/webauthn/registration/options', 'people', {}],
  ['POST /api/v1/portfolio/vault/webauthn/registration/verify', 'people'],
  ['POST /api/v1/portfolio/vault/webauthn/authentication/options', 'people', {}],
  ['POST /api/v1/portfolio/vault/webauthn/authentication/verify', 'people'],

  ['GET /api/books', 'people'],
  ['POST /api/books', 'people', { name: '东京' }],

  ['GET /api/accounts', 'members'],
  ['GET /api/accounts/:account/detail', 'members'],
  ['GET /api/accounts/:account/adjustment-logs', 'members'],
  ['DELETE /api/accounts/:account/adjustment-logs/:log', 'editors'],

  ['GET /api/categories', 'members'],
  ['POST /api/categories/reset-to-master', 'editors'],
  ['GET /api/categories/tags/all', 'members'],
  ['POST /api/categories/tags/add', 'members', { category_name: '餐饮', tag: '外卖' }],
  ['DELETE /api/categories/tags/remove?category_name=餐饮&tag=面馆', 'members'],
  ['POST /api/categories/tags/reset-default', 'members'],

  ['GET /api/preferences', 'members'],
  ['PUT /api/preferences', 'members', { hide_amount: true }],
  ['PUT /api/preferences/skin?skin_theme=ink', 'members'],
  ['POST /api/skins/:id=cherry/apply', 'people'],
  ['GET /api/preferences/scheduled-plans', 'members'],
  ['PUT /api/preferences/scheduled-plans', 'members', [{ id: 'rent' }]],

  ['GET /api/transactions/month?year_month=2026-05', 'members'],
  ['GET /api/transactions/search', 'members'],
  ['POST /api/transactions/action/clear-all', 'editors', { password: 'noodles' }],
  ['GET /api/transactions/export/csv?start_date=2026-05-01&end_date=2026-05-01', 'members'],
  ['GET /api/transactions/deleted', 'members'],
  ['POST /api/transactions/restore/:record=deleted_ours', 'editors'],
  ['POST /api/transactions/restore-all', 'editors'],
  ['POST /api/transactions/batch-migrate', 'editors', MIGRATION],
  ['POST /api/import/csv-upload', 'editors', BILLS],
  ['POST /api/import/workspace-sample', 'editors'],
  ['GET /api/analytics', 'members'],
  ['GET /api/assets/summary', 'members'],
  ['GET /api/assets/chart', 'members'],

  ['GET /api/budgets/summary?period_type=YEAR&year=2026', 'members'],
  ['POST /api/budgets/set', 'editors', { ...YEAR, amount: '5' }],
  ['POST /api/budgets/adjust', 'editors', { ...YEAR, delta: '5' }],
  ['POST /api/budgets/ai-generate', 'members', { ...YEAR, strategy: 'BALANCED' }],
  ['POST /api/budgets/ai-apply', 'editors', { ...YEAR, overall_amount: 5 }],
  ['DELETE /api/budgets/:id', 'editors'],
  ['DELETE /api/budgets/adjustments/:id', 'editors'],

  ['POST /api/v1/attachments', 'editors', RECEIPT],
  ['GET /api/v1/attachments/:id/content', 'members'],
  ['GET /api/v1/attachments/by-hash/:digest/content', 'members'],

  ['GET /api/v1/portfolio/summary', 'members'],
  ['POST /api/v1/portfolio/refresh', 'members'],
  ['GET /api/v1/portfolio/quote-preview?symbol=501206', 'members'],
  ['POST /api/v1/portfolio/holdings', 'members', HOLDING],
  ['PUT /api/v1/portfolio/holdings/:id', 'members', { name: '天天盈' }],
  ['DELETE /api/v1/portfolio/holdings/:id', 'members'],
  ['POST /api/v1/portfolio/holdings/:id/topup', 'members', { amount: 5 }],
  ['POST /api/v1/portfolio/holdings/:id/redeem', 'members', { redeem_units: 5 }],

  ['GET /api/sync/delta', 'members'],
  ['GET /api/sync/bootstrap', 'members'],
  ['GET /api/sync/financial-checkpoint', 'members'],
  ['POST /api/sync/recovery-snapshot', 'members', { transaction_ids: ['ours'] }],
  ['POST /api/sync/mutation-status', 'members', EVENTS],
  ['POST /api/sync/cancel-mutations', 'members', EVENTS],
  ['POST /api/sync/batch-push', 'editors', EVENTS],
  ['POST /api/sync/batch-push-conditional', 'editors', EVENTS],
]
