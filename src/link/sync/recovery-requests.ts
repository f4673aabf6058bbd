import { Failure } from '@/base/failure'
import { getUserKey } from '@/platform/app-storage'
import type { RecoverySnapshot } from '@/protocol/recovery-snapshot'
import { ask } from '../requests/ask'

// What a repair of the local ledger asks the server before it changes anything.

const MOST_IDS = 200

/** The records as the server holds them at one moment, with what this user may do to them. */
export async function fetchRecoverySnapshot(
  bookId: string,
  transactionIds: string[],
  batchIds: string[] = [],
): Promise<RecoverySnapshot> {
  if (!bookId || Math.max(transactionIds.length, batchIds.length) > MOST_IDS) {
    throw new Failure(`恢复快照必须指定账本，每次最多核对 ${MOST_IDS} 笔`)
  }
  if (getUserKey() === 'guest') throw new Failure('请先登录后核对恢复数据')

  const batches = batchIds.length ? { batch_ids: batchIds } : {}
  const body = { book_id: bookId, transaction_ids: transactionIds, ...batches }
  const reply = await ask(
    'POST /api/sync/recovery-snapshot',
    { book_id: bookId, body },
    '无法核对云端流水，请联网后重试',
    { switched: '账号或账本已切换，请重新核对恢复数据' },
  ).catch((error) => {
    const isLate = error.cause?.name === 'TimeoutError'
    throw isLate ? new Failure('核对云端数据超时，请重试；尚未修改本地账目') : error
  })
  if (!isSnapshotOf(bookId, reply.data)) throw new Failure('云端恢复快照无效，尚未修改本地数据')
  return reply.data
}

/** The id of the user whom the server knows by this login, who must be the one of this device. */
export async function verifyCloudAccount(): Promise<string> {
  const userId = getUserKey()
  if (userId === 'guest') throw new Failure('请登录原账号并选择原账本后核验')
  const mismatch = '云端账号与本机会话不一致，已取消恢复'
  const refusal = '无法验证当前云端账号，请重新登录后重试'
  const { user } = await ask('GET /api/auth/me', {}, refusal, { switched: mismatch })
  if (String(user?.id) !== userId) throw new Failure(mismatch)
  return userId
}

function isSnapshotOf(bookId: string, data: any): boolean {
  const { book, capabilities, transactions, missing_ids, accounts, categories, latest_seq } = data ?? {}
  const rights = ['view', 'add', 'edit', 'delete'].map((right) => capabilities?.[right])
  return (
    book?.id === bookId &&
    rights[0] === true &&
    rights.every((right) => typeof right === 'boolean') &&
    [transactions, missing_ids, accounts, categories].every(Array.isArray) &&
    isCount(latest_seq) &&
    transactions.every(
      (row: any) => row?.id && row.book_id === bookId && isCount(row.version) && row.version > 0,
    )
  )
}

const isCount = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0
