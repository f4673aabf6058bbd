import { formatMinorUnits } from '@/ledger/money'
import { openJournal } from '../journal/journal'
import type { Database } from '../database/database'
import { newHolding } from '../portfolio/holding'
import { addHolding } from '../portfolio/portfolio'

/** By these words and figures a reply gives away what is the family's. */
export const OURS = /of ours|76543\.?21/

/** The others' figures are round, so that the family's can still be seen in a sum. */
const amountOf = (id: string) => (id === 'ours' ? 7654321 : 100_000_000)

const DAY = '2026-05-01'

/** Someone with a book of their own, and in it one of each thing that a book can hold. All bear the same id. */
export function addPerson(database: Database, id: string) {
  const login = { phone: id, password: 'noodles', invite_code: id }
  insert(database, 'users', { id, ...login, nickname: `someone of ${id}`, created_at: DAY })
  const taste = JSON.stringify(`secret of ${id}`)
  insert(database, 'user_preferences', { user_id: id, name: 'skin_theme', value: taste })
  const got = { obtain_type: 'POINTS', reason: `secret of ${id}`, created_at: DAY }
  insert(database, 'owned_skins', { user_id: id, skin: 'deep_ocean', ...got })
  insert(database, 'skin_versions', {
    id,
    user_id: id,
    work: 'ink',
    version: '1.0.0',
    digest: '',
    state: 'private',
    name: `ink of ${id}`,
    author: '',
    license: 'MIT',
    tag: '',
    header_bg: '',
    card_bg: '',
    package: `{}`,
  })
  insert(database, 'books', { id, name: `book of ${id}`, currency: 'CNY', created_at: DAY })
  addMember(database, id, id, 'owner')
  insert(database, 'notices', {
    id,
    title: `secret of ${id}`,
    content: '',
    category: 'SYSTEM',
    target_type: 'USER',
    target_user_phone: id,
    reward_type: 'POINTS',
    reward_points: 5,
    sent_at: DAY,
    status: 'SENT',
  })
  const gift = { user_id: id, kind: 'points', amount: 500, reason: `secret of ${id}`, created_at: DAY }
  insert(database, 'point_entries', gift)
  insert(database, 'vaults', { user_id: id, pin: '1234' })
  const title = JSON.stringify({ name: `secret of ${id}` })
  insert(database, 'invoice_titles', { id, user_id: id, title, created_at: DAY })
  const draft = { user_id: id, book_id: id, kind: 'text', request_key: id, created_at: DAY }
  const item = {
    candidate_id: id,
    type: 'EXPENSE',
    amount: '5',
    occurred_at_local: DAY,
    category_id: id,
    account_id: id,
    notes: `secret of ${id}`,
    included: true,
    ambiguities: [],
  }
  const result = JSON.stringify({ source: 'RULE_FALLBACK', items: [item] })
  insert(database, 'assistant_prompts', { user_id: id, prompt: `secret of ${id}` })
  fillBook(database, id)
  insert(database, 'ai_drafts', { id, ...draft, request: '{}', result })
  insert(database, 'ai_jobs', { id, draft_id: id, state: 'SUCCEEDED' })
  addPictureDraft(database, id, 'receipt', { merchant_name: `secret of ${id}`, paid_total: '5', items: [] })
  addPictureDraft(database, id, 'screenshot', [
    { id, merchant: `secret of ${id}`, day: DAY, kind: 'EXPENSE', amount_minor: 500 },
  ])
}

/** What was read in the picture with the same id. */
function addPictureDraft(database: Database, id: string, kind: string, result: object) {
  const draft = { id: `${kind}-${id}`, user_id: id, book_id: id, kind, request_key: id, created_at: DAY }
  const request = JSON.stringify({ attachment_ids: [id], today: DAY })
  insert(database, 'ai_drafts', { ...draft, request, result: JSON.stringify(result) })
  insert(database, 'ai_jobs', { id: draft.id, draft_id: draft.id, state: 'SUCCEEDED' })
}

/** A member of a book, with what they keep for themselves in it. */
export function addMember(
  database: Database,
  book_id: string,
  user_id: string,
  role: string,
  more: Record<string, string | number> = {},
) {
  const member = { book_id, user_id }
  const secret = `secret of ${user_id}`
  insert(database, 'members', { ...member, role, joined_at: DAY, ...more })
  insert(database, 'preferences', { ...member, name: 'theme_color', value: JSON.stringify(secret) })
  const holding = {
    symbol: '8198',
    name: secret,
    asset_class: 'WEALTH',
    holding_units: 50,
    cost_price: 1,
  } as const
  const { id } = addHolding(database, { userId: user_id, bookId: book_id }, newHolding(holding, DAY))
  if (book_id === user_id) database.run('UPDATE holdings SET id = ? WHERE id = ?', user_id, id)
  insert(database, 'scheduled_plans', { ...member, plans: JSON.stringify([{ id: secret }]) })
  for (const tag of ['面馆', secret]) {
    insert(database, 'category_tags', { ...member, category_name: '餐饮', tag })
  }
}

function fillBook(database: Database, id: string) {
  const { write } = openJournal(database, { id, user_id: id })
  const thing = { id, book_id: id, name: `noodles of ${id}`, currency: 'CNY', created_at: DAY }
  const places = { account_id: id, category_id: id }
  const amount = { amount: formatMinorUnits(amountOf(id), 'CNY'), amount_minor: amountOf(id) }
  const entry = { ...thing, ...places, ...amount }

  write('category', 'CREATE', { ...thing, type: 'EXPENSE' })
  write('category', 'CREATE', { ...thing, id: `other_${id}`, type: 'EXPENSE' })
  write('account', 'CREATE', { ...thing, type: 'CASH' })
  write('account', 'CREATE', { ...thing, id: `other_${id}`, type: 'CASH' })
  const record = { ...entry, type: 'EXPENSE', trans_date: DAY, version: 1 } as const
  write('transaction', 'CREATE', record)
  write('transaction', 'DELETE', { ...record, id: `deleted_${id}`, is_deleted: 1 })
  write('account_adjust', 'CREATE', {
    ...entry,
    previous_balance: '0.00',
    previous_balance_minor: 0,
    new_balance: '0.00',
    new_balance_minor: 0,
    diff_amount: '0.00',
    diff_amount_minor: 0,
    remark: '',
  })
  write('budget', 'CREATE', {
    ...entry,
    period_type: 'YEAR',
    year: 2026,
    month: null,
    adjusted_minor: 1,
  })
  insert(database, 'budget_adjustments', {
    id,
    book_id: id,
    budget_id: id,
    delta_minor: 1,
    reason: `noodles of ${id}`,
    created_at: DAY,
  })
  const answer = {
    id,
    role: 'assistant',
    content: `secret of ${id}`,
    card_type: 'TRANSACTION_DRAFT',
    card_data: { ...amount, type: 'EXPENSE', currency: 'CNY', trans_date: DAY, account_id: id, notes: '' },
  }
  insert(database, 'recurring_bills', {
    id,
    book_id: id,
    merchant_name: `noodles of ${id}`,
    payee: id,
    amount_minor: amountOf(id),
    cadence: 'MONTHLY',
    state: 'ACTIVE',
    created_by_ai: 1,
  })
  insert(database, 'conversations', { id, user_id: id, book_id: id })
  insert(database, 'chat_questions', {
    conversation_id: id,
    message_id: id,
    content: `secret of ${id}`,
    asked_at: '2026-06-14',
    answer: JSON.stringify(answer),
  })
  const content = Buffer.from(`receipt of ${id}`)
  insert(database, 'attachments', { id, book_id: id, sha256: id, media_type: 'image/png', content })
}

function insert(database: Database, table: string, row: Record<string, string | number | Buffer>) {
  const columns = Object.keys(row)
  const values = columns.map((name) => `@${name}`)
  database.run(`INSERT INTO ${table} (${columns.join()}) VALUES (${values.join()})`, row)
}
