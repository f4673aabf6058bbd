/*
 * Tests the migration without a page: the starting day for each scope, the rules for a valid pair,
 * and the sending itself. Two categories, food and snacks, are cached before each test, and the
 * composable runs in an effect scope of its own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { cacheEntryMetadata } from '@/storage/intake'
import { enqueueMutation } from '@/storage/outbox'
import { confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { firstDayOf } from './scope'
import { useMigration } from './use-migration'

// A sync that reports false leaves waiting records in the outbox, which the last test relies on.
vi.mock('@/link/sync/sync-engine', () => ({ syncNow: vi.fn(async () => false) }))
vi.mock('@/link/sync/pull-changes', () => ({ pullDeltaChanges: vi.fn(async () => ({})) }))

const MIGRATE = 'POST /api/transactions/batch-migrate'

beforeEach(async () => {
  emptyDevice()
  answerRequests({})
  await signInHere()
  const rows = ['food', 'snacks'].map((id) => ({ id, name: id, type: 'EXPENSE' as const }))
  await cacheEntryMetadata('category', rows)
})

const openMigration = (tellMigrated = () => {}) => effectScope().run(() => useMigration(tellMigrated))!

/**
 * Answers the question with yes and returns the text of the alert that follows, be it success or
 * failure.
 */
async function confirmed(run: () => Promise<void>) {
  globalDialog.visible = false
  // Not awaited, because it can't finish before the dialog is confirmed below.
  void run()
  await until(() => globalDialog.visible)
  confirmDialog()
  // Question and alert use the same dialog object, so being visible is not enough; the type tells
  // them apart.
  await until(() => globalDialog.visible && globalDialog.type === 'alert')
  return globalDialog.message
}

test.each([
  ['ALL', new Date(2026, 4, 31), undefined],
  ['YEAR', new Date(2026, 4, 31), '2025-05-31'],
  ['YEAR', new Date(2028, 1, 29), '2027-03-01'],
  ['MONTH', new Date('2026-03-31T12:00+08:00'), '2026-03-01'],
] as const)('%s on %s begins on %s', (scope, now, day) => expect(firstDayOf(scope, now)).toBe(day))

test('a category is never its own target, and each kind keeps its pair', async () => {
  const { kind, isReady, choose, entryOf } = openMigration()
  choose('source', 'food')
  choose('target', 'snacks')
  expect(isReady.value).toBe(true)
  kind.value = 'account'
  expect(isReady.value).toBe(false)
  kind.value = 'category'
  // Snacks was the target; as the new source it empties that side, and the pair is no longer
  // ready.
  choose('source', 'snacks')
  expect([entryOf('target'), isReady.value]).toEqual([undefined, false])
})

test('the server moves what it knows, so this device first sends all it has', async () => {
  const sent = answerRequests({ [MIGRATE]: { message: '已平移 3 笔流水' } })
  const tellMigrated = vi.fn()
  const { choose, migrate } = openMigration(tellMigrated)
  choose('source', 'food')
  choose('target', 'snacks')
  expect(await confirmed(migrate)).toBe('已平移 3 笔流水')
  // Other requests, such as those for the lists, are left out of the comparison.
  const bodies = sent.filter(({ path }) => path.endsWith('batch-migrate')).map(({ body }) => body)
  expect(bodies).toEqual([{ source_category_id: 'food', target_category_id: 'snacks' }])
  expect(tellMigrated).toHaveBeenCalledTimes(1)

  await enqueueMutation('CREATE', { id: 'noodles', type: 'EXPENSE', amount: '12', trans_date: '2026-05-01' })
  expect(await confirmed(migrate)).toContain('本机还有账目没有同步')
  // Still one call, from the first migration: the refused one does not close the page.
  expect(tellMigrated).toHaveBeenCalledTimes(1)
})
