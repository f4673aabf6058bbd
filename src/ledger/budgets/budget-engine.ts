import type { FinancialCheckpoint, ProjectionInputs } from '../checkpoint'
import { Failure } from '@/base/failure'
import { currencyExponent } from '../money'
import { finishInSlices, finishNow, orNothing } from '@/base/slices'
import { summarizeBudgets, type BudgetSummary } from './budget-summary'
import { readBudgetPeriod, type BudgetPeriodType } from './period'
import { buildBudgetBase, spendingOf, type BudgetBase } from './spending'

export type BudgetEngine = (
  inputs: ProjectionInputs,
  periodType: BudgetPeriodType,
  year: number,
  month: number,
  today?: Date,
) => BudgetSummary

/** Sums up budgets again and again; all but the first time at the cost of the period and the local changes. */
export function createBudgetEngine(checkpoint: FinancialCheckpoint | null, base?: BudgetBase): BudgetEngine {
  return (inputs, periodType, year, month, today = new Date()) => {
    const complete = usableCheckpoint(checkpoint, inputs)
    const period = readBudgetPeriod(periodType, year, month, today)
    checkInputs(inputs)
    base ??= finishNow(buildBudgetBase(complete))
    const { intents } = inputs
    return summarizeBudgets(complete, intents, spendingOf(complete, base, intents), period)
  }
}

/** Prepares the engine while the page stays free. `turn` is awaited between slices and may throw to give up. */
export async function buildBudgetEngineAsync(
  checkpoint: FinancialCheckpoint | null,
  turn?: () => unknown,
): Promise<BudgetEngine> {
  // A broken fact is reported by whoever asks for figures.
  const work = checkpoint && orNothing(buildBudgetBase(checkpoint))
  return createBudgetEngine(checkpoint, work ? await finishInSlices(work, turn) : undefined)
}

export function computeBudgetSummary(
  checkpoint: FinancialCheckpoint | null,
  ...question: Parameters<BudgetEngine>
): BudgetSummary {
  return createBudgetEngine(checkpoint)(...question)
}

function usableCheckpoint(checkpoint: FinancialCheckpoint | null, inputs: ProjectionInputs) {
  const { checkpointId, requiredSeq } = inputs
  if (!checkpoint || !isComplete(checkpoint)) throw new Failure('尚未完整下载预算基线')
  if ((checkpointId && checkpointId !== checkpoint.snapshot_id) || checkpoint.seq < requiredSeq) {
    throw new Failure('预算基线待更新')
  }
  currencyExponent(checkpoint.currency)
  return checkpoint
}

const isComplete = ({ rows, total, budget_schema, budget_config }: FinancialCheckpoint) =>
  rows.length === total && budget_schema === 1 && budget_config?.version === 1

/** Only changes of records matter here: a refused change of an account spends nothing. */
function checkInputs({ events, intents }: ProjectionInputs) {
  const changes = events.filter((event) => event.entity_type === 'transaction')
  const known = intents.filter(({ kind }) => kind === 'transaction')
  if (changes.some(({ state }) => state === 'REJECTED') || known.some(({ rejected }) => rejected)) {
    throw new Failure('存在待核对账目')
  }
  const ids = new Set(known.map(({ id }) => id))
  if (!changes.every(({ payload }) => ids.has(payload.id))) throw new Failure('旧账目操作待准备预算基线')
}
