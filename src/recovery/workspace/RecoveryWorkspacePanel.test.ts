/*
 * Checks that saving into a workspace can be repeated and cannot be interrupted. The first test
 * drives `useWorkspace` directly and lets a database opening fail midway; the second mounts the
 * panel and tries to leave it during a save. Both wait with `until`, because the rows arrive
 * asynchronously.
 */
import { mount } from '@vue/test-utils'
import { IDBFactory } from 'fake-indexeddb'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { Failure } from '@/base/failure'
import { until } from '@/link/test-household'
import { pressEscape } from '@/ui/dialogs/use-dialog-focus'
import { commandBuilder } from './command-builder'
import { opened, synced } from './test-opened-package'
import RecoveryWorkspacePanel from './RecoveryWorkspacePanel.vue'
import { useWorkspace } from './use-workspace'

// A fresh database for each test, so that no workspace saved by one is found by the next.
beforeEach(() => void vi.stubGlobal('indexedDB', new IDBFactory()))

test('a record that was saved although nobody heard of it is not written twice', async () => {
  const work = effectScope().run(() => useWorkspace(opened([synced({ id: 'lunch' })])))!
  await until(() => work.rows.value?.total === 1)
  const buildCommand = commandBuilder('book')
  // Both calls pass the same content through one builder, so the second gets the same command with
  // the same `row_id` and `operation_id`.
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

  const open = indexedDB.open.bind(indexedDB)
  // The first opening goes through and the second throws; later ones reach the real database
  // again.
  vi.spyOn(indexedDB, 'open')
    .mockImplementationOnce(open)
    .mockImplementationOnce(() => {
      throw new Failure('这次没有读到')
    })
  expect(await save()).toBe(false)
  expect(await save()).toBe(true)
  await until(() => work.rows.value?.total === 2)
  // One packed record and one new one make 2 rows. A second write would have counted as another
  // change.
  expect(work.changes.value).toBe(1)
})

test('nobody leaves while a record is being saved, and the form stays until it is', async () => {
  const page = mount(RecoveryWorkspacePanel, {
    props: { opened: opened([synced({ id: 'lunch' })]) },
    attachTo: document.body,
  })
  await until(() => page.text().includes('在工作区记一笔'))
  await page.get('footer button').trigger('click')
  await page.get('input[inputmode=decimal]').setValue('12.5')
  await page.get('form').trigger('submit')
  // Nothing waits for the save between submitting and Escape, so the key arrives while it is still
  // running.
  pressEscape()
  expect(page.get<HTMLButtonElement>('[aria-label=返回]').element.disabled).toBe(true)
  expect(page.find('form').exists()).toBe(true)

  await until(() => !page.find('form').exists())
  expect(page.text()).toContain('已保存到离线工作区，尚未认领或同步。')
  // The Escape pressed during the save is dropped, not carried out afterwards.
  expect(page.emitted('back')).toBeUndefined()
  pressEscape()
  expect(page.emitted('back')).toHaveLength(1)
  page.unmount()
})
