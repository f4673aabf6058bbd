/*
 * Runs useWorkspace on an in-memory IndexedDB and makes the reading after a save fail, to show
 * that saving again adds no second change.
 */
import { IDBFactory } from 'fake-indexeddb'
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { Failure } from '@/base/failure'
import { until } from '@/link/test-household'
import { commandBuilder } from './command-builder'
import { opened, synced } from './test-opened-package'
import { useWorkspace } from './use-workspace'

test('a record that was saved although nobody heard of it is not written twice', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory())
  const work = effectScope().run(() => useWorkspace(opened([synced({ id: 'lunch' })])))!
  await until(() => work.rows.value?.total === 1)
  const buildCommand = commandBuilder('book')
  const save = () =>
    work.save(
      buildCommand('CREATE', undefined, {
        type: 'EXPENSE',
        amount: '12.5',
        trans_date: '2027-01-16',
        trans_time: '08:20:00',
        notes: '煎饼',
        account_id: null,
        category_id: null,
      }),
    )

  // The first open goes through and serves the save, the second fails the reading that follows it,
  // and later ones reach the real function again.
  const open = indexedDB.open.bind(indexedDB)
  vi.spyOn(indexedDB, 'open')
    .mockImplementationOnce(open)
    .mockImplementationOnce(() => {
      throw new Failure('这次没有读到')
    })
  expect(await save()).toBe(false)
  // The stored event is found by its operation id, so the count stays at one only if the shared
  // builder gave both attempts the same id.
  expect(await save()).toBe(true)
  await until(() => work.rows.value?.total === 2)
  expect(work.changes.value).toBe(1)
})
