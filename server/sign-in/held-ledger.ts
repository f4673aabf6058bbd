import type { HeldLedger } from '@/protocol/people'
import { proveOwnership } from '../books/ownership'
import type { Database } from '../database/database'
import type { User } from '../people/users'
import { digestOf } from '../requests/digest'
import { Refusal } from '../requests/refusal'

/** Their device tells them, and they may go on all the same. */
const warning = (message: string) => new Refusal(409, message, { code: 'LEDGER_UNPROVEN', message })

const UNPROVEN =
  '服务器已经不认识它。打开新账本以后，这里的账目就看不到了。\n\n如果关闭登录还能看到它们，请先在同步中心导出成文件。'

const REPLACED =
  '您的号码后来重新注册过。打开新账本以后，这里的账目就看不到了。\n\n想留住这里的账目，请先取消，让管理员删除新账号，再在这台设备上重新注册。新账本会一起删掉。'

/**
 * Gives back what somebody had who registered after the backup from which the server came back: their id, and those of their
 * books. Both have to be nobody's, and their device has to prove them: to name them is not enough. Whoever can't prove it
 * hears so before they begin anew.
 */
export function readHeldLedger(database: Database, phone: string, held?: HeldLedger): HeldLedger | undefined {
  if (!isLost(database, held)) return undefined
  const proven = provenBooks(database, phone, held)
  if (!proven.length) throw warning(UNPROVEN)
  const books = proven.filter(({ id }) => !database.get('SELECT 1 FROM books WHERE id = ?', id))
  return { ...held, books }
}

/**
 * Whoever the server has lost may have registered again elsewhere. Here they would find that ledger in the place of theirs. What
 * nobody can prove may be the ledger of another server, where it is safe.
 */
export function assertNotReplaced(database: Database, { phone }: User, held?: HeldLedger) {
  if (isLost(database, held) && provenBooks(database, phone, held).length) throw warning(REPLACED)
}

const isLost = (database: Database, held?: HeldLedger): held is HeldLedger =>
  held !== undefined && !database.get('SELECT 1 FROM users WHERE id = ?', held.user_id)

const provenBooks = (database: Database, phone: string, { user_id, books }: HeldLedger) =>
  // Digests tell nobody how much of a guess was right.
  books.filter(
    ({ id, proof = '' }) => digestOf(proof) === digestOf(proveOwnership(database, phone, user_id, id)),
  )
