import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { nextTick, ref } from 'vue'
import { nextTurn } from '@/base/slices'
import { setAuthToken } from '@/link/login/change-login'
import { answer, openDatabase, smallDatabase } from '@/platform/database'
import { createDisposables, type Disposables } from '@/platform/disposables'
import type { StoredUser } from '@/protocol/people'
import { putOnTop, takeAway } from '@/ui/dialogs/open-layers'
import { followLostDatabase } from './lost-database'

const notes = smallDatabase('notes', { pages: { keyPath: 'id' } })
const read = () => notes('readonly', (transaction) => answer(transaction.objectStore('pages').getAll()))
const keypad = { panel: ref(null), zIndex: ref(0) }

/** What Safari answers once its database process has gone. */
function loseDatabases(
  message = 'Connection to Indexed Database server lost. Refresh the page to try again',
) {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    const request = { error: new DOMException(message, 'UnknownError') } as unknown as IDBOpenDBRequest
    queueMicrotask(() => request.onerror!(new Event('error')))
    return request
  })
}

async function settle() {
  await nextTurn()
  await nextTick()
}

let scope: Disposables
let reload: MockInstance

beforeEach(() => {
  reload = vi.spyOn(location, 'reload').mockReturnValue()
  scope = createDisposables()
  followLostDatabase(scope)
})
afterEach(() => {
  scope.dispose()
  vi.restoreAllMocks()
})

test('a page that does nothing hears of it when its connection closes', async () => {
  await setAuthToken('token-1', { id: 'user-1' } as StoredUser)
  // It goes with the same process.
  sessionStorage.clear()
  const ledger = await openDatabase('ledger', { upgrade() {} })
  ledger.onclose!(new Event('close'))
  await settle()
  expect(reload).not.toHaveBeenCalled()
  loseDatabases()
  ledger.onclose!(new Event('close'))
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
  expect(JSON.stringify(sessionStorage)).toContain('token-1')
})

test('a page that has lost its databases is loaded anew once nobody types, and not again and again', async () => {
  loseDatabases('An internal error was encountered in the Indexed Database server')
  putOnTop(keypad)
  await expect(read()).rejects.toThrow('请关闭应用再打开')
  await settle()
  expect(reload).not.toHaveBeenCalled()
  takeAway(keypad)
  await settle()
  expect(reload).toHaveBeenCalledOnce()

  // The new page finds none either.
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ type: 'reload' } as never])
  scope.dispose()
  followLostDatabase((scope = createDisposables()))
  await expect(read()).rejects.toThrow('请关闭应用再打开')
  await settle()
  expect(reload).toHaveBeenCalledOnce()
})
