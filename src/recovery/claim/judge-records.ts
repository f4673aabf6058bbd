/*
 * Turns a packaged book and its evidence into one result per verdict: chains that can go on, with
 * their receipts and pictures, or an obstacle. judgeChains makes the first cut, then further
 * checks hold the remaining chains against open questions, this device, the account's rights and
 * the package's last rows. A failed check throws a Failure, which the inner judge turns into an
 * obstacle, so the loop goes on with the next verdict.
 */
import { Failure } from '@/base/failure'
import { isAutomatic } from '@/ledger/record-sources'
import { isDeletedRow } from '@/ledger/records'
import { RIGHTS } from '@/ledger/rights'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { transactionFingerprint, withTransferLegEvents } from '@/storage/changes/fingerprints'
import { eventEntityIds, type RecordEvent } from '@/storage/changes/outbox-order'
import { judgeChains } from '@/storage/claims/chains/plan-resume-chains'
import { basesOf, type ChainVerdict, type ResumeChain } from '@/storage/claims/chains/resume-chain'
import { findLocalObstacles } from '@/storage/claims/chains/resume-state'
import { collectSourceCreates } from '@/storage/claims/chains/source-creates'
import type { OfflineRecoveryEvidence } from '@/storage/claims/evidence'
import { fitsReceiptsHere } from '@/storage/claims/resume-offline-claims'
import { sourceReceiptKey, verifySourceReceipts, type SourceReceipt } from '@/storage/claims/sources'
import { parseVoucherDigests, verifyAttachmentFiles } from '@/storage/claims/vouchers'
import type { LocalBookState } from '@/storage/conflicts/book-state'
import type { LocalAttachment } from '@/storage/store/schema'
import { unpackAttachment } from '../package/attachment-bytes'
import { describeTransfer } from './describe-transfer'
import type { PackagedBook } from './packaged-book'

/** What becomes of all packaged changes of one record, transfer, category or account, and what comes along. */
export interface JudgedRecord extends ChainVerdict {
  /** Names both accounts of a transfer. */
  transfer?: string
  images: LocalAttachment[]
  receipts: SourceReceipt[]
}

/** Judges each record by itself, so that one that can't go on says nothing against the others. */
export async function judgeRecords(
  packed: PackagedBook,
  evidence: OfflineRecoveryEvidence,
  state: LocalBookState,
): Promise<JudgedRecord[]> {
  const { snapshot } = evidence
  const verdicts = judgeChains(packed.events, evidence, packed.id, snapshot.book.currency!)
  const all = new Map(verdicts.flatMap(({ chains }) => [...chains]))
  const localObstacles = findLocalObstacles(state, all, snapshot)

  async function judge(verdict: ChainVerdict): Promise<JudgedRecord> {
    const nothing = { images: [], receipts: [] }
    // Without chains there is nothing to check, and waitingEvents would fail on the missing first
    // chain.
    if (!verdict.chains.size) return { ...verdict, ...nothing }
    try {
      assertUndisputed(verdict.events, packed)
      for (const id of verdict.chains.keys()) {
        if (localObstacles.has(id)) throw localObstacles.get(id)
      }
      assertAllowed(verdict.chains, snapshot)
      assertSameEnd(verdict.chains, packed)
      // The properties are evaluated in order, so no picture is unpacked before the receipts have
      // passed.
      return {
        ...verdict,
        transfer: describeTransfer(verdict, snapshot),
        receipts: await collectReceipts(verdict, packed, state),
        images: await collectImages(verdict.chains, packed),
      }
    } catch (obstacle) {
      // Only a Failure counts as this record's obstacle; another error ends the whole run.
      if (!(obstacle instanceof Failure)) throw obstacle
      // A refused record keeps its events but loses its chains, pictures and receipts, so no
      // half-checked material is passed on.
      return { ...verdict, ...nothing, chains: new Map(), obstacle }
    }
  }

  const judged: JudgedRecord[] = []
  // One by one, since pictures fill the memory.
  for (const verdict of verdicts) judged.push(await judge(verdict))
  return judged
}

function assertUndisputed(events: ChainVerdict['events'], { questions }: PackagedBook) {
  const disputed = new Set(questions.flatMap(({ entity_ids }) => entity_ids))
  // One disputed id is enough to refuse the whole verdict, so a transfer can't go on with one leg.
  if (events.flatMap(eventEntityIds).some((id) => disputed.has(id))) {
    throw new Failure('恢复材料中仍有待审核冲突')
  }
}

function assertAllowed(chains: Map<string, ResumeChain>, snapshot: RecoverySnapshot) {
  const { capabilities } = snapshot
  const events = waitingEvents(chains)
  if (!events.every(({ action }) => capabilities[RIGHTS[action]])) {
    throw new Failure('当前账号缺少该操作所需的账本权限')
  }
  // Deleted accounts count as unknown. An empty account_id or category_id passes, but a category
  // must also have the payload's type, so an id that exists under another type is refused.
  const accounts = liveIds(snapshot.accounts)
  const isKnown = ({ payload: { account_id, category_id, type } }: RecordEvent) =>
    (!account_id || accounts.has(account_id)) &&
    (!category_id || liveIds(snapshot.categories.filter((row) => row.type === type)).has(category_id))
  if (!events.every(isKnown)) throw new Failure('原账户或分类已不存在、被删除或类型不符')

  // The payloads needn't name both sides of a transfer, so the accounts of the rows, or of the
  // bases where there is no row, are checked too.
  const legs = [...chains.values()].map(({ row, base }) => (row ?? base)?.account_id)
  const others = [...legs, ...events.map(({ payload }) => payload.transfer?.account_id)]
  if (others.some((id) => id && !accounts.has(id))) throw new Failure('转账另一账户已不存在或被删除')
}

/** The lost device had come to the same end. */
function assertSameEnd(chains: Map<string, ResumeChain>, { rows }: PackagedBook) {
  for (const [id, { row }] of chains) {
    const packed = rows.find((other) => other.id === id)
    // A chain that ends without a row needs the package to have none either. packagedBook leaves
    // deleted rows out, so a record gone on both sides passes, while one that only one side still
    // has fails.
    const isSame = row ? packed && transactionFingerprint(packed) === transactionFingerprint(row) : !packed
    if (!isSame) throw new Failure('连续操作的最终状态与恢复包最后流水镜像不一致')
  }
  const { type, batch_id } = waitingEvents(chains)[0]!.payload
  // Without a batch_id this could match unrelated rows that lack one too, hence the extra test
  // below. With rows a, b and c in one batch and chains for a and b, c makes it split and the
  // transfer is refused.
  const isSplit = rows.some((row) => row.batch_id === batch_id && !chains.has(row.id))
  if (type === 'TRANSFER' && batch_id && isSplit) {
    throw new Failure('恢复包同批次含额外流水，不能拆开恢复转账')
  }
}

async function collectReceipts(
  { events, chains }: ChainVerdict,
  packed: PackagedBook,
  { meta }: LocalBookState,
): Promise<SourceReceipt[]> {
  const [{ payload }] = waitingEvents(chains) as [RecordEvent]
  const receipts = isAutomatic(payload)
    ? packed.receipts.filter(({ key }) => key === sourceReceiptKey(payload))
    : []
  // For a record that isn't automatic the list is empty and every() passes; an automatic one with
  // an empty list has to be caught here.
  const isMissing = isAutomatic(payload) && !receipts.length
  if (isMissing || !receipts.every((receipt) => fitsReceiptsHere(receipt, meta, chains))) {
    throw new Failure('自动来源凭据缺失或与本机已有凭据不一致')
  }
  await verifySourceReceipts(collectSourceCreates(events, chains, receipts), receipts)
  return receipts
}

async function collectImages(
  chains: Map<string, ResumeChain>,
  { id, images }: PackagedBook,
): Promise<LocalAttachment[]> {
  const records = withTransferLegEvents(waitingEvents(chains), chains) as RecordEvent[]
  const stored = basesOf(chains)
  // Pictures that the bases already name may be absent from the package; any other digest needs
  // its file.
  const known = new Set(stored.flatMap(parseVoucherDigests))
  const files: LocalAttachment[] = []
  for (const digest of new Set(records.flatMap(({ payload }) => parseVoucherDigests(payload)))) {
    const packed = images.find((image) => image.digest === digest)
    if (packed) files.push(await unpackAttachment(packed, '凭证格式不支持安全接续'))
    else if (!known.has(digest)) {
      throw new Failure('缺少原请求引用的凭证文件，保留材料，未丢弃图片引用')
    }
  }
  await verifyAttachmentFiles(records, files, id, stored)
  return files
}

/** Both legs of a transfer have the same. */
const waitingEvents = (chains: Map<string, ResumeChain>): RecordEvent[] => [...chains.values()][0]!.events

const liveIds = (rows: { id: string; is_deleted?: boolean | number }[]) =>
  new Set(rows.filter((row) => !isDeletedRow(row)).map(({ id }) => id))
