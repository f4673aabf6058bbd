/*
 * Turns a downloaded checkpoint and the local intents into account balances, month sums and an
 * asset summary. An engine first checks that checkpoint and inputs fit together, then builds its
 * base once and keeps it in a closure for later calls. Each call makes a new fact overlay and a
 * new map of accounts, applies the intents to them in a fixed order, and only then adds up
 * balances. Sums stay bigint in minor units until the result is put together. A state that fails a
 * check throws a Failure, so callers get either complete figures or none.
 */
import type {
  CheckpointAccount,
  FinancialCheckpoint,
  Posting,
  ProjectionInputs,
  ProjectionIntent,
} from '../checkpoint'
import { readExact, showExact } from '../exact-amounts'
import { Failure } from '@/base/failure'
import { currencyExponent } from '../money'
import type { OutboxEvent } from '../outbox-event'
import { finishInSlices, finishNow, orNothing } from '@/base/slices'
import { summarizeAssets, type AssetSummary, type ProjectedAccount } from '../assets/asset-summary'
import {
  buildProjectionBase,
  changedPostings,
  changeFact,
  createFactOverlay,
  type ProjectionBase,
} from './facts'
import { changeAccount, changeOpeningBalance } from './local-accounts'
import { localFact } from './local-facts'
import type { MonthSums, Totals } from './totals'

export interface LocalProjection {
  seq: number
  saved_at: number
  count: number
  currency: string
  accounts: ProjectedAccount[]
  months: Record<string, MonthTotals>
  summary: AssetSummary & {
    local_projection: Pick<LocalProjection, 'seq' | 'saved_at' | 'count' | 'currency'> & {
      /** What local changes add to the postings of the checkpoint. */
      changed_postings: Posting[]
    }
  }
}

export interface MonthTotals {
  income: number
  expense: number
  balance: number
  count: number
}

export type ProjectionEngine = (inputs: ProjectionInputs) => LocalProjection

/** Works out balances and months again and again; all but the first time at the cost of the local changes. */
export function createProjectionEngine(
  checkpoint: FinancialCheckpoint | null,
  base?: ProjectionBase,
): ProjectionEngine {
  return (inputs) => {
    // Checked on every call, because required seq, events and intents may differ each time while
    // the checkpoint stays the one the engine was made with.
    const complete = usableCheckpoint(checkpoint, inputs)
    // The base is stored only after the build has finished; if the build throws, the next call
    // tries again. A base passed in must come from this same checkpoint.
    base ??= finishNow(buildProjectionBase(complete))
    return project(complete, base, inputs)
  }
}

/** Prepares the engine while the page stays free. `turn` is awaited between slices and may throw to give up. */
export async function buildProjectionEngineAsync(
  checkpoint: FinancialCheckpoint | null,
  turn?: () => unknown,
): Promise<ProjectionEngine> {
  // A broken fact is reported by whoever asks for figures.
  const work = checkpoint && orNothing(buildProjectionBase(checkpoint))
  // Without a checkpoint an engine is still returned; it throws when first asked for figures.
  return createProjectionEngine(checkpoint, work ? await finishInSlices(work, turn) : undefined)
}

/**
 * Builds the base anew each time, so whoever needs figures repeatedly should hold on to an engine
 * instead.
 */
export function computeFinancialProjection(
  checkpoint: FinancialCheckpoint | null,
  inputs: ProjectionInputs,
): LocalProjection {
  return createProjectionEngine(checkpoint)(inputs)
}

/** Refuses to work out figures from a state that can't be trusted. */
function usableCheckpoint(checkpoint: FinancialCheckpoint | null, inputs: ProjectionInputs) {
  const { checkpointId, requiredSeq, events, intents } = inputs
  // A partial download is refused: 500 rows of a total of 1200 would give balances that look
  // plausible but are wrong.
  if (!checkpoint || checkpoint.rows.length !== checkpoint.total) throw new Failure('尚未完整下载财务基线')
  // A missing or empty checkpointId skips this comparison.
  if (checkpointId && checkpointId !== checkpoint.snapshot_id) {
    throw new Failure('正在读取另一页面更新的财务基线')
  }
  // With requiredSeq 41, a checkpoint at 40 is refused and one at 41 passes.
  if (checkpoint.seq < requiredSeq) throw new Failure('已发现云端新变更，财务基线待更新')
  if (events.some(({ state }) => state === 'REJECTED') || intents.some(({ rejected }) => rejected)) {
    throw new Failure('存在待核对操作，余额暂用历史快照')
  }
  currencyExponent(checkpoint.currency)
  if (!events.every(hasIntent(intents))) throw new Failure('旧操作正在准备财务基线')
  return checkpoint
}

/**
 * Kind and id are joined so that an account and a transaction with the same id stay apart. A
 * balance adjustment is looked up by the account it corrects: payload.account_id "a1" needs the
 * intent "account_adjust:a1". Categories need no intent, as the projection applies none for them.
 */
function hasIntent(intents: ProjectionIntent[]) {
  const known = new Set(intents.map(({ kind, id }) => `${kind}:${id}`))
  return ({ entity_type, payload }: OutboxEvent) =>
    entity_type === 'category' ||
    known.has(`${entity_type}:${entity_type === 'account_adjust' ? payload.account_id : payload.id}`)
}

function project(
  checkpoint: FinancialCheckpoint,
  base: ProjectionBase,
  { intents }: ProjectionInputs,
): LocalProjection {
  const { seq, saved_at, currency } = checkpoint
  // A new map for each call. The steps below replace its entries instead of writing into the
  // account objects, which still belong to the checkpoint.
  const accounts = new Map(checkpoint.accounts.map((account) => [account.id, account]))
  const facts = createFactOverlay(base)
  // Records come first: an account may go only when none of them names it any more. Corrected balances come last.
  for (const intent of intents) {
    if (intent.kind !== 'transaction') continue
    // A null row is handed on as null, without working out a fact.
    changeFact(facts, intent.id, intent.row && localFact(checkpoint, intent.row))
  }
  for (const intent of intents) {
    if (intent.kind === 'account') changeAccount(accounts, intent.row, facts.totals.references)
  }
  for (const intent of intents) {
    if (intent.kind === 'account_adjust') changeOpeningBalance(accounts, intent.id, intent.row, checkpoint)
  }

  const balanced = withBalances(accounts, facts.totals.postings, currency)
  const source = { seq, saved_at, count: facts.size, currency }
  const local_projection = { ...source, changed_postings: changedPostings(facts) }
  return {
    ...source,
    accounts: balanced,
    months: Object.fromEntries(
      [...facts.totals.months].map(([month, sums]) => [month, showMonth(sums, currency)]),
    ),
    summary: { ...summarizeAssets(balanced, currency), local_projection },
  }
}

function withBalances(
  accounts: Map<string, CheckpointAccount>,
  postings: Totals['postings'],
  currency: string,
): ProjectedAccount[] {
  // The loop below walks the accounts, so without this check an amount posted to an absent account
  // would silently drop out of the figures.
  for (const id of postings.keys()) if (!accounts.has(id)) throw new Failure('入账分录引用缺失账户')
  return [...accounts.values()].sort(inOrder).map((account) => {
    // An opening balance of 10000 with postings of -1250 gives 8750; an account without postings
    // keeps its opening balance.
    const balance = readExact(account.initial_balance_minor) + (postings.get(account.id) ?? 0n)
    return {
      ...account,
      current_balance: showExact(balance, currency),
      current_balance_minor: String(balance),
    }
  })
}

/**
 * A missing sort_order counts as 0, and ties go by id, so the order does not depend on how the map
 * was filled.
 */
const inOrder = (a: CheckpointAccount, b: CheckpointAccount) =>
  (a.sort_order ?? 0) - (b.sort_order ?? 0) || (a.id < b.id ? -1 : 1)

/**
 * The balance is subtracted in bigint before it is converted, so it carries no rounding from the
 * two shown amounts.
 */
function showMonth({ income, expense, count }: MonthSums, currency: string): MonthTotals {
  return {
    income: showExact(income, currency),
    expense: showExact(expense, currency),
    balance: showExact(income - expense, currency),
    count,
  }
}
