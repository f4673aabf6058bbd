import { Failure } from '@/base/failure'
import { receiptAddress } from '@/ledger/receipt-address'
import { isDeletedRow } from '@/ledger/records'
import type { TransactionRow } from '@/ledger/types'
import { notifyAttachmentsChanged } from '@/link/sync/receipts'
import type { Capabilities } from '@/protocol/recovery-snapshot'
import {
  assertHistoricalAttachmentState,
  restoreHistoricalAttachments,
  type HistoricalAttachmentsPlan,
  type RestoredAttachments,
} from '@/storage/claims/historical-attachments'
import { parseVoucherDigests, verifyAttachmentFiles } from '@/storage/claims/vouchers'
import { runInSessionQueue } from '@/storage/session'
import type { LocalAttachment } from '@/storage/store/schema'
import { unpackAttachment } from '../package/attachment-bytes'
import type { PackedAttachment } from '../package/recovery-package'
import { reportedPlans } from '../reported-plans'
import { collectBlockers } from './collect-blockers'
import { confirmPlan, type OwnPlan } from '../confirm-plan'
import { inBook, openForRestore } from './open-for-restore'

/** Which pictures can come back from a package. It is shown before anything is written. */
export interface HistoricalAttachmentsReport {
  package_id: string
  book_id: string
  book_name: string
  files: number
  /** The records that show them. */
  rows: number
  /** Records that have gone, or show none of these pictures any more. */
  skipped: number
  /** Records of which something in the package is still open. Their pictures stay there. */
  held: number
  blockers: string[]
  canRestore: boolean
}

const SWITCHED = '账号或账本已切换，请重新核验历史凭证'

const plans = reportedPlans<HistoricalAttachmentsReport, HistoricalAttachmentsPlan & OwnPlan>(
  '历史凭证核验已失效，请重新核验',
)

/** Looks for pictures in a kept package that the server's records still show. */
export async function prepareHistoricalAttachments(packageId: string): Promise<HistoricalAttachmentsReport> {
  const { book_id, data, lookUp } = await openForRestore(packageId, {
    signedOut: '请登录原账号并选择原账本后核验历史凭证',
    foreign: '恢复材料属于其他账号，未查询或恢复凭证',
    switched: SWITCHED,
    tooMany: '本次最多核验 1000 条历史流水和 500 条原操作，请保留材料',
  })
  const files: Files = new Map(inBook(data.local_attachments, book_id).map((file) => [file.digest, file]))
  const candidates = inBook(data.transactions, book_id).filter(
    (row) => !isDeletedRow(row) && showsAny(row, files),
  )
  const { plan: looked, state, waiting, disputed } = await lookUp(candidates.map(({ id }) => id))
  const { book, capabilities, transactions } = looked.evidence.snapshot

  const { blockers, judge } = collectBlockers('历史凭证尚需核对')
  await judge(() => assertRights(capabilities))
  const stored = new Map(transactions.map((row) => [row.id, row]))
  // Another device may have brought a record back that the server had lost, with the change that still waits in the package.
  const settled = candidates.filter(({ id }) => !disputed.has(id) && (stored.has(id) || !waiting.has(id)))
  const judged: HistoricalAttachmentsPlan['rows'] = []
  for (const row of settled) {
    const images = await judge(() => stillShown(row, stored.get(row.id), files))
    if (images) judged.push({ id: row.id, book_id, images: JSON.stringify(images) })
  }
  const rows = judged.filter((row) => parseVoucherDigests(row).length)
  const attachments: LocalAttachment[] = []
  for (const digest of new Set(rows.flatMap(parseVoucherDigests))) {
    const file = await judge(() => unpackAttachment(files.get(digest)!, '历史凭证格式不支持安全恢复'))
    if (file) attachments.push(file)
  }
  const plan = { ...looked, id: crypto.randomUUID(), rows, attachments }
  await judge(() => assertHistoricalAttachmentState(state, plan))
  await judge(() =>
    verifyAttachmentFiles(
      rows.map((payload) => ({ payload })),
      attachments,
      book_id,
    ),
  )

  const report = {
    package_id: packageId,
    book_id,
    book_name: book.name || book_id,
    files: attachments.length,
    rows: rows.length,
    skipped: judged.length - rows.length,
    held: candidates.length - settled.length,
    blockers,
    canRestore: attachments.length > 0 && !blockers.length,
  }
  return plans.keep(report, plan)
}

type Files = Map<string, PackedAttachment>

const showsAny = ({ images }: TransactionRow, files: Files) =>
  [...(images ?? '').matchAll(/[0-9a-f]{64}/g)].some(([digest]) => files.has(digest))

/** The addresses of those pictures that the server's record shows, too, and the package holds. */
function stillShown(row: TransactionRow, stored: TransactionRow | undefined, files: Files): string[] {
  const named = stored && !isDeletedRow(stored) ? parseVoucherDigests(stored) : []
  const digests = parseVoucherDigests(row).filter((digest) => named.includes(digest) && files.has(digest))
  return [...new Set(digests)].map((digest) => receiptAddress(row.book_id, digest))
}

function assertRights({ view_attachments, add }: Capabilities) {
  if (view_attachments && add) return
  throw new Failure('缺少查看或补传附件权限，或服务端尚未提供附件权限证明；请核对权限及服务端版本')
}

/** Keeps the pictures here, from where they are sent to the server. */
export async function applyHistoricalAttachments(
  report: HistoricalAttachmentsReport,
): Promise<RestoredAttachments> {
  const plan = plans.find(report)
  const guard = await confirmPlan(plan, {
    switched: SWITCHED,
    changed: '当前账目引用、权限或原操作状态已变化，请重新核验历史凭证',
  })
  const restored = await runInSessionQueue((store) => restoreHistoricalAttachments(store, plan, guard))
  plans.forget(report)
  notifyAttachmentsChanged()
  return restored
}
