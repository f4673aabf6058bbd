import { computed, onScopeDispose, reactive, ref, shallowRef, watch, type Ref } from 'vue'
import { Failure } from '@/base/failure'
import { finishInSlices, inBatches, nextTurn, type SlicedWork } from '@/base/slices'
import { directionOf, isTransferLeg } from '@/ledger/transfer-legs'
import type { TransactionRow } from '@/ledger/types'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { followRows, isRowCursorCurrent } from '@/storage/views'
import { saveFile } from '@/ui/save-file'
import { useDeed } from '@/ui/use-deed'
import { findLedgerCandidates, type MatchScope } from './candidates'
import { digestLedger } from './ledger-digest'
import { namesRecord, NO_MATCH, writeJudgedRecord, type Decision, type Judging } from './judged-record'
import { buildStatementRows, proposeColumns, type ColumnMapping } from './statement'
import type { Statement } from './use-statement'

const NOT_CHOSEN: ColumnMapping = { date: -1, amount: -1, direction: -1, merchant: -1, reference: -1 }

/** A statement is compared with the active book, and a person decides about each of its rows. Nothing is written there. */
export function useJudging(statement: Ref<Statement | undefined>) {
  const scope = reactive<MatchScope>({ currency: 'CNY', dateToleranceDays: 0, accountId: '' })
  const columns = reactive({ ...NOT_CHOSEN })
  const judged = shallowRef<Judging>()
  /** By row: the record that it is, or what else the person has found out. */
  const decisions = reactive(new Map<string, string>())
  /** The same the other way round: no record is that of two rows. */
  const chosenFor = reactive(new Map<string, string>())
  const saved = ref(false)
  /** Whether somebody has decided more since the file was begun. */
  let isOutdated = false
  const listing = useDeed({ inPlace: true })
  const saving = useDeed({ inPlace: true })

  watch(statement, (read) => Object.assign(columns, read ? proposeColumns(read.table) : NOT_CHOSEN))
  watch([statement, scope, columns], reset)

  onScopeDispose(() => listing.giveUp())

  function reset() {
    listing.giveUp()
    saving.giveUp()
    judged.value = undefined
    decisions.clear()
    chosenFor.clear()
    saved.value = false
  }

  function list() {
    reset()
    return listing.attempt('请检查账单', async (current) => {
      const { dateToleranceDays: days } = scope
      if (!Number.isInteger(days) || days < 0 || days > 7) throw new Failure('日期容差应为0至7天')
      await current(ensureRepositoryReady())
      const identity = captureIdentity()
      if (identity.userId === 'guest' || !identity.bookId) throw new Failure('请先登录并选择账本')

      const { source, table } = statement.value!
      const chosen = { scope: { ...scope }, mapping: { ...columns } }
      const turn = () => current(nextTurn())
      const finish = <Result>(work: SlicedWork<Result>) => current(finishInSlices(work, turn))
      const ledger = await current(readLedger(turn))
      const rows = await finish(buildStatementRows(table, chosen.mapping))
      const candidates = await finish(findLedgerCandidates(rows, ledger, chosen.scope))
      const moved = ledger.filter(isTransferLeg).map((leg) => ({ ...leg, type: directionOf(leg) }))
      const transfers = await finish(findLedgerCandidates(rows, moved, chosen.scope))
      judged.value = { identity, source, ...chosen, ledger, rows, candidates, transfers }
    })
  }

  function decide(rowId: string, decision: string) {
    saved.value = false
    isOutdated = true
    chosenFor.delete(decisions.get(rowId) ?? '')
    decisions.delete(rowId)
    if (!decision) return
    decisions.set(rowId, decision)
    if (namesRecord(decision)) chosenFor.set(decision, rowId)
  }

  const isChosenElsewhere = (recordId: string, rowId: string) => (chosenFor.get(recordId) ?? rowId) !== rowId

  const pairs = computed(() => (judged.value ? findPairs(judged.value) : []))
  const missing = computed(() => (judged.value ? findMissing(judged.value) : []))
  const isOpen = ([row, decision]: Decision) => !decisions.has(row) && !chosenFor.has(decision)
  const decideAll = (made: Decision[]) => {
    for (const decision of made) decide(...decision)
  }

  async function save() {
    const made = judged.value
    if (!made || !isIdentityCurrent(made.identity)) return
    await saving.attempt('导出失败', async (current) => {
      const digest = await current(digestLedger(made.ledger))
      const ledger = await current(readLedger())
      if (!isUntouched(ledger, made.ledger) && (await digestLedger(ledger)) !== digest) {
        throw new Failure('账本已变化，请重新生成匹配并审核')
      }
      isOutdated = false
      const file = await current(finishInSlices(writeJudgedRecord(made, new Map(decisions), digest)))
      if (!isIdentityCurrent(made.identity)) throw new Failure('账号、账本或审核范围已变化，请重新核对')
      const isTaken = await current(saveFile(`人工对账_${made.identity.bookId}.json`, file))
      saved.value = isTaken && !isOutdated
    })
  }

  return {
    scope,
    columns,
    judged,
    list,
    listing: listing.busy,
    listingFailure: listing.failure,
    decisions,
    decide,
    isChosenElsewhere,
    /** What a person can say of many rows at once, as far as they have not decided about them yet. */
    pairs: computed(() => pairs.value.filter(isOpen)),
    missing: computed(() => missing.value.filter(isOpen)),
    decideAll,
    save,
    saving: saving.busy,
    savingFailure: saving.failure,
    saved,
  }
}

/** The rows and records that can be nothing but each other, as far as the two sides tell. */
function findPairs({ rows, candidates }: Judging): Decision[] {
  const rivals = new Map<string, number>()
  for (const found of candidates.values()) {
    for (const { id } of found) rivals.set(id, (rivals.get(id) ?? 0) + 1)
  }
  return rows.flatMap(({ id, duplicate }) => {
    const [record, other] = candidates.get(id) ?? []
    return record && !other && !duplicate && rivals.get(record.id) === 1 ? [[id, record.id]] : []
  })
}

/** The rows that no record could be, and no transfer either. */
const findMissing = ({ rows, candidates, transfers }: Judging) =>
  rows
    .filter(({ id, rejected }) => !rejected && !candidates.get(id)!.length && !transfers.get(id)!.length)
    .map(({ id }): Decision => [id, NO_MATCH])

/** The records of the active book at one moment: when they change while they are read, they are read again. */
async function readLedger(turn?: () => unknown): Promise<TransactionRow[]> {
  const { cursor, rows } = followRows()
  const ledger: TransactionRow[] = []
  await finishInSlices(
    inBatches(rows, (row) => ledger.push(row)),
    turn,
  )
  return isRowCursorCurrent(cursor) ? ledger : readLedger(turn)
}

/** A record that changes is replaced in memory. */
const isUntouched = (ledger: TransactionRow[], former: TransactionRow[]) =>
  ledger.length === former.length && ledger.every((row, index) => row === former[index])
