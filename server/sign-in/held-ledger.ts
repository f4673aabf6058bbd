import type { HeldLedger } from '@/protocol/people'
import { proveOwnership } from '../books/ownership'
import type { Database } from '../database/database'
import { digestOf } from '../requests/digest'
import { Refusal } from '../requests/refusal'

/** Their device tells them, and they may begin anew all the same. */
const LEDGER_UNPROVEN = {
  code: 'LEDGER_UNPROVEN',
  message:
    '服务器已经不认识它。继续注册会得到一个新的空账本，原来的账目就看不到了。请先关闭登录，在同步中心把它导出成文件。',
} as const

/**
 * Gives back what somebody had who registered after the backup from which the server came back: their id, and those of their
 * books. Both have to be nobody's, and their device has to prove them: to name them is not enough. Whoever can't prove it
 * hears so before they begin anew.
 */
export function readHeldLedger(database: Database, phone: string, held?: HeldLedger): HeldLedger | undefined {
  if (!held || database.get('SELECT 1 FROM users WHERE id = ?', held.user_id)) return undefined
  const proven = held.books.filter(({ id, proof = '' }) => {
    // Digests tell nobody how much of a guess was right.
    return digestOf(proof) === digestOf(proveOwnership(database, phone, held.user_id, id))
  })
  if (!proven.length) throw new Refusal(409, LEDGER_UNPROVEN.message, LEDGER_UNPROVEN)
  const books = proven.filter(({ id }) => !database.get('SELECT 1 FROM books WHERE id = ?', id))
  return { ...held, books }
}
