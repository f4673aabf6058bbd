/*
 * Prepares what a storage test needs: a signed-in user in localStorage and a tab whose exports are
 * merged into one object, with the repository installed. Sign in before using the views of a tab,
 * since most of them answer with an empty result while no user id is stored. The makers at the end
 * keep the tests to the fields they are about.
 */
import { onTestFinished, vi } from 'vitest'
import type { TransactionRow } from '@/ledger/types'
import { record } from './store/test-ledger'

/** Signs in, and gives the user a book. */
export function signIn(userId: string = crypto.randomUUID(), token = `local-session:${userId}`) {
  localStorage.setItem('cq_user', JSON.stringify({ id: userId }))
  localStorage.setItem('cq_token', token)
  localStorage.setItem(`cq_active_book_${userId}`, 'home')
  return userId
}

/** A page of its own: its modules are fresh copies; database, storage and channel are those of every page. */
export async function openTab() {
  // Without this, the imports below would return the modules of an earlier tab together with the
  // session they hold in memory.
  vi.resetModules()
  const tab = {
    ...(await import('./active-book')),
    ...(await import('./book-download')),
    ...(await import('./checkpoint-download')),
    ...(await import('./delivery')),
    ...(await import('./identity')),
    ...(await import('./intake')),
    ...(await import('./leave-book')),
    ...(await import('./outbox')),
    ...(await import('./projection-inputs')),
    ...(await import('./session')),
    ...(await import('./settle-conflicts')),
    ...(await import('./sync-bus')),
    ...(await import('./views')),
  }
  const { installRepository } = await import('./install')
  const uninstall = installRepository()
  // Registered with the running test, so a tab has to be opened inside a test.
  onTestFinished(() => {
    uninstall()
    tab.resetRepositorySession()
  })
  return tab
}

export type Tab = Awaited<ReturnType<typeof openTab>>

/**
 * The given fields come last and win, so a test can put the record into another book.
 */
export const lunch = (id: string, fields: Partial<TransactionRow> = {}) =>
  record({ id, book_id: 'home', ...fields })

export const idsOf = (rows: { id: string }[]) => rows.map((row) => row.id)
