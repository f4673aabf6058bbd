import { buildBudgetEngineAsync, createBudgetEngine, type BudgetEngine } from '@/ledger/budgets/budget-engine'
import type { BudgetSummary } from '@/ledger/budgets/budget-summary'
import type { BudgetPeriodType } from '@/ledger/budgets/period'
import { formatLocalDate } from '@/ledger/calendar'
import type { FinancialCheckpoint } from '@/ledger/checkpoint'
import { Failure, sentenceOf } from '@/base/failure'
import {
  buildProjectionEngineAsync,
  createProjectionEngine,
  type LocalProjection,
  type ProjectionEngine,
} from '@/ledger/projection/financial-projection'
import { nextTurn } from '@/base/slices'
import { announce } from '@/platform/events'
import {
  CHECKPOINT_UNCHANGED,
  downloadFinancialCheckpoint,
  loadFinancialCheckpoint,
} from '@/storage/checkpoint-download'
import { captureIdentity, isIdentityCurrent, type SessionIdentity } from '@/storage/identity'
import { tellChange } from '@/storage/live'
import { getCheckpointId, getProjectionInputs } from '@/storage/projection-inputs'
import { ensureRepositoryReady, getRepositoryRevision } from '@/storage/session'
import { hasStoredUser } from '../login/credentials'
import { readJsonResponse } from '../requests/api-errors'
import { send } from '../requests/ask'
import { isInFlight, requestKey, shareInFlight } from '../requests/share-in-flight'

// Balances, month totals and budgets of the active book: the server's last checkpoint with the local changes laid
// over it.

export interface ProjectionReading {
  value?: LocalProjection
  /** Why there are no figures, fit for the person. */
  reason?: string
}

/** What the family owns and owes, worked out on this device. */
export type ProjectedAssets = LocalProjection['summary'] & {
  /** The server's next checkpoint is awaited: what other devices recorded of late may be missing. */
  isBehind?: boolean
}

/** What is known for one user, login, book and server. */
interface BookProjection {
  scope: string
  identity: SessionIdentity
  checkpoint: FinancialCheckpoint | null
  project: ProjectionEngine
  sumUpBudgets: BudgetEngine
  /** The device's own checkpoint was read. */
  loaded: boolean
  refreshedAt: number
  reading?: ProjectionReading & { revision: number }
  /** The assets as they were shown last. */
  assets?: ProjectedAssets
  /** The answer given last, with all that it depends on. */
  budgets?: { question: string; summary?: BudgetSummary }
}

const FRESH_MS = 30_000
const MOST_LAID = 500
const VALIDATOR = /^"fm1-[0-9a-f]{64}"$/

let current: BookProjection | undefined

/** Balances and months as they are now. Asking again without a change in between costs nothing. */
export function getFinancialProjection(): ProjectionReading {
  if (!hasStoredUser()) return { reason: '请登录后下载财务基线' }
  const book = readBook()
  const revision = getRepositoryRevision()
  if (book.reading?.revision !== revision) book.reading = { ...read(book), revision }
  return book.reading
}

/** The assets as far as this device can tell: every change made here counts at once, and goes on counting. */
export function getProjectedAssets(): ProjectedAssets | undefined {
  if (!hasStoredUser()) return undefined
  const book = currentBook()
  book.assets = getFinancialProjection().value?.summary ?? assetsMeanwhile(book)
  return book.assets
}

/**
 * How the budgets of a period stand now, or nothing as long as this device can't tell. Their source is `behind` while
 * the server's next checkpoint is awaited: every change made here counts, those of other devices may be missing.
 */
export function getProjectedBudgets(
  type: BudgetPeriodType,
  year: number,
  month: number,
): BudgetSummary | undefined {
  const book = readBook()
  const question = [getRepositoryRevision(), formatLocalDate(), type, year, month].join()
  if (book.budgets?.question !== question) {
    book.budgets = { question }
    try {
      book.budgets.summary = sumUpBudgets(book, type, year, month)
    } catch {
      // The server's last summary will do.
    }
  }
  return book.budgets.summary
}

/** The checkpoint that the figures are worked out from. */
export const getLoadedCheckpoint = () => (hasStoredUser() ? currentBook().checkpoint : null)

/** Reads the checkpoint that the device holds. A newer one follows from the server in its own time. */
export async function ensureFinancialProjection() {
  await loadFinancialProjection()
  refreshFinancialCheckpoint().catch(() => {})
}

/** Reads the checkpoint that the device holds, and leaves it at that. */
export async function loadFinancialProjection() {
  if (!hasStoredUser()) return
  await ensureRepositoryReady()
  const book = currentBook()
  await shareInFlight(`projection-load:${book.scope}`, async () => {
    if (isInUse(book)) return
    const stored = await loadFinancialCheckpoint()
    await install(book, stored)
  })
}

/** Downloads a newer checkpoint when there may be one. */
export async function refreshFinancialCheckpoint() {
  if (!hasStoredUser() || !navigator.onLine) return
  await ensureRepositoryReady()
  const book = currentBook()
  if (isFresh(book)) return
  await shareInFlight(refreshOf(book), async () => {
    const known = book.checkpoint
    const downloaded = await downloadFinancialCheckpoint((cursor) => fetchPage(book, known, cursor))
    if (!downloaded || (await install(book, downloaded))) book.refreshedAt = performance.now()
  })
}

function currentBook(): BookProjection {
  const identity = captureIdentity()
  const scope = requestKey('projection', identity)
  if (current?.scope !== scope) {
    current = {
      scope,
      identity,
      checkpoint: null,
      project: createProjectionEngine(null),
      sumUpBudgets: createBudgetEngine(null),
      loaded: false,
      refreshedAt: -Infinity,
    }
  }
  return current
}

/** Whoever reads figures has the checkpoint put to use that the device holds by now, perhaps from another tab. */
function readBook(): BookProjection {
  const book = currentBook()
  if (!isInUse(book) && !isInFlight(refreshOf(book))) loadFinancialProjection().catch(() => {})
  return book
}

const refreshOf = ({ scope }: BookProjection) => `projection-refresh:${scope}`

const isInUse = ({ loaded, checkpoint }: BookProjection) =>
  loaded && getCheckpointId() === checkpoint?.snapshot_id

const isCurrent = (book: BookProjection) => book === current && isIdentityCurrent(book.identity)

function read({ project }: BookProjection): ProjectionReading {
  try {
    return { value: project(getProjectionInputs()) }
  } catch (error) {
    return { reason: sentenceOf(error, '财务基线待更新') }
  }
}

function sumUpBudgets(book: BookProjection, ...period: [BudgetPeriodType, number, number]): BudgetSummary {
  const { requiredBudgetSeq = 0, ...inputs } = getProjectionInputs()
  const summary = book.sumUpBudgets({ ...inputs, requiredSeq: requiredBudgetSeq }, ...period)
  const isBehind = summary.coverage.seq < inputs.requiredSeq
  return isBehind ? { ...summary, coverage: { ...summary.coverage, source: 'behind' } } : summary
}

/** Goes on from the last checkpoint until the next one is in use. */
function assetsMeanwhile({ project, checkpoint, assets }: BookProjection): ProjectedAssets | undefined {
  const inputs = getProjectionInputs()
  // The next one is stored, and the changes that it holds are no longer kept beside it.
  const isStored = checkpoint && inputs.checkpointId !== checkpoint.snapshot_id
  if (isStored) return assets && { ...assets, isBehind: true }
  try {
    return { ...project({ ...inputs, requiredSeq: 0 }).summary, isBehind: true }
  } catch {
    return undefined
  }
}

/** Puts a checkpoint to use, unless the page or another one has moved on meanwhile. */
async function install(book: BookProjection, checkpoint: FinancialCheckpoint | null): Promise<boolean> {
  const isWanted = () => isCurrent(book) && getCheckpointId() === checkpoint?.snapshot_id
  if (!isWanted()) return false
  const building = buildEngines(checkpoint, async () => {
    await nextTurn()
    if (!isWanted()) throw new Failure('账号、账本或财务基线已切换')
  })
  const engines = await building.catch(() => undefined)
  if (!engines || !isWanted()) return false
  Object.assign(book, engines, { checkpoint, loaded: true, reading: undefined, budgets: undefined })
  tellChange()
  announce('projection:updated')
  return true
}

const buildEngines = async (checkpoint: FinancialCheckpoint | null, turn: () => Promise<void>) => ({
  project: await buildProjectionEngineAsync(checkpoint, turn),
  sumUpBudgets: await buildBudgetEngineAsync(checkpoint, turn),
})

/** A checkpoint grows with the ledger. As long as the feed's records can be laid over the last one, it will do. */
function isFresh({ checkpoint, refreshedAt }: BookProjection): boolean {
  const { requiredSeq, intents } = getProjectionInputs()
  if (checkpoint?.budget_schema !== 1 || checkpoint.seq < requiredSeq) return false
  const booked = intents.filter(({ acked }) => acked)
  if (booked.length > MOST_LAID || booked.some(({ seq }) => seq === undefined)) return false
  return booked.length > 0 || performance.now() - refreshedAt < FRESH_MS
}

async function fetchPage(book: BookProjection, known: FinancialCheckpoint | null, cursor: string | null) {
  if (!isCurrent(book)) throw new Failure('账号或账本已切换')
  const validator = cursor ? undefined : validatorOf(known)
  const reply = await send(
    'GET /api/sync/financial-checkpoint',
    { book_id: book.identity.bookId, query: { limit: 500, cursor: cursor ?? undefined } },
    { patience: 8_000, headers: validator ? { 'If-None-Match': validator } : {} },
  )
  if (reply.status === 304 && !cursor) {
    const isSame =
      validator && isCurrent(book) && book.checkpoint === known && getCheckpointId() === known?.snapshot_id
    if (!isSame) throw new Failure('本地财务基线已变化，请重新核对')
    return CHECKPOINT_UNCHANGED
  }
  return (await readJsonResponse(reply, '财务基线暂不可用')).data
}

/** Lets the server answer that nothing has changed. */
function validatorOf(checkpoint: FinancialCheckpoint | null): string | undefined {
  const validator = checkpoint?.budget_schema === 1 ? checkpoint.checkpoint_validator : undefined
  return validator && VALIDATOR.test(validator) ? validator : undefined
}
