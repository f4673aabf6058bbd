import { Failure } from '@/base/failure'
import type { TransactionRow } from '@/ledger/types'
import type { AccountMigration, CategoryMigration } from '@/protocol/records'
import { openJournal, type BookOf } from '../journal/journal'
import type { Database } from '../database/database'
import { bringBackAccount } from '../sync/record-rules'
import { inPortions, recordsOf } from './portions'

// The records of one category or account go over to another. Opening balances stay where they are.

/** Tells how many went over. */
export async function migrateCategory(database: Database, book: BookOf, migration: CategoryMigration) {
  const journal = openJournal(database, book)
  const { source_category_id: sourceId, target_category_id: targetId, start_date } = migration
  const source = journal.findLive('category', sourceId)
  const target = journal.findLive('category', targetId)
  if (!source || !target || sourceId === targetId) throw new Failure('请选择这个账本里两个不同的分类')
  if (source.type !== target.type) throw new Failure('支出分类和收入分类不能互相平移')

  let moved = 0
  await inPortions({ database, book, right: 'edit' }, recordsOf(database, book), ({ id }) => {
    const row = journal.findLive('transaction', id)
    if (row?.category_id !== sourceId || !isMovable(row, start_date)) return
    const category = { category_id: targetId, category_name: target.name, category_icon: target.icon_key }
    journal.write('transaction', 'UPDATE', { ...row, ...category, version: row.version! + 1 })
    moved += 1
  })
  return { moved, kept: 0 }
}

/** Tells how many went over, and how many were kept: a transfer between the two accounts would have no other side. */
export async function migrateAccount(database: Database, book: BookOf, migration: AccountMigration) {
  const journal = openJournal(database, book)
  const { source_account_id: sourceId, target_account_id: targetId, start_date } = migration
  const source = journal.findLive('account', sourceId)
  const target = journal.findLive('account', targetId)
  if (!source || !target || sourceId === targetId) throw new Failure('请选择这个账本里两个不同的账户')

  let moved = 0
  let kept = 0
  await inPortions({ database, book, right: 'edit' }, recordsOf(database, book), ({ id }) => {
    const row = journal.findLive('transaction', id)
    if (row?.account_id !== sourceId || !isMovable(row, start_date)) return
    const legs = journal.legsOf(row)
    if (legs.some(({ account_id }) => account_id === targetId)) {
      kept += 1
      return
    }
    // Somebody may have deleted it since, as long as it was empty.
    bringBackAccount(journal, targetId)
    // Both legs of a transfer have one version.
    const version = Math.max(...legs.map((leg) => leg.version!)) + 1
    for (const leg of legs) {
      const account = leg.id === row.id ? { account_id: targetId, account_name: target.name } : {}
      journal.write('transaction', 'UPDATE', { ...leg, ...account, version })
    }
    moved += 1
  })
  return { moved, kept }
}

const isMovable = ({ is_initial, trans_date }: TransactionRow, firstDay = '') =>
  !is_initial && trans_date >= firstDay
