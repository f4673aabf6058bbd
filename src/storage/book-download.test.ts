import { beforeEach, expect, test, vi } from 'vitest'
import { Failure } from '@/base/failure'
import { idsOf, lunch, openTab, signIn } from './test-tab'

beforeEach(() => {
  signIn()
})

const pages: Record<string, { rows: string[]; next?: string }> = {
  first: { rows: ['a', 'b'], next: 'second' },
  second: { rows: ['c'] },
}

const page = (cursor = 'first', snapshot = 's1') => {
  const { rows, next } = pages[cursor]!
  return {
    book_id: 'home',
    snapshot_id: snapshot,
    anchor_seq: 7,
    observed_seq: 7,
    rows: rows.map((id) => lunch(id, { version: 1 })),
    has_more: Boolean(next),
    next_cursor: next ?? null,
  }
}

const cutAfterFirstPage = async (_: string, cursor?: string) => {
  if (cursor) throw new TypeError('Failed to fetch')
  return page()
}

test('a download that was cut off goes on where it stopped, and happens once', async () => {
  const [tab, other] = [await openTab(), await openTab()]
  await other.ensureRepositoryReady()
  await expect(tab.runBootstrap('home', cutAfterFirstPage)).rejects.toThrow('Failed to fetch')
  expect(tab.listBookRows()).toEqual([])

  const read = vi.fn(async (_: string, cursor?: string) => page(cursor))
  await tab.runBootstrap('home', read)
  await tab.runBootstrap('home', read)
  expect(read.mock.calls).toEqual([['home', 'second', 500]])
  expect(idsOf(tab.listBookRows())).toEqual(['c', 'b', 'a'])
  expect(tab.getSyncCursor()).toBe(7)
  await vi.waitFor(() => expect(other.listBookRows()).toHaveLength(3))
})

test('a download begins anew when the server no longer knows where it stopped', async () => {
  const tab = await openTab()
  await expect(tab.runBootstrap('home', cutAfterFirstPage)).rejects.toThrow()
  const forgotten = new Set(['second'])
  await tab.runBootstrap('home', async (_, cursor) => {
    if (cursor && forgotten.delete(cursor)) throw new Failure('恢复游标已过期')
    return page(cursor, 's2')
  })
  expect(idsOf(tab.listBookRows())).toEqual(['c', 'b', 'a'])
})

test('a download stops when another book is chosen', async () => {
  const tab = await openTab()
  const switching = tab.runBootstrap('home', async (_, cursor) => {
    tab.setActiveBook('trip')
    return page(cursor)
  })
  await expect(switching).rejects.toThrow('账号或账本已切换，完整恢复已停止')
  expect(tab.listBookRows('home')).toEqual([])
})

test('what a server has lost can come back later, also in a lower version', async () => {
  const tab = await openTab()
  const download = (seq: number, rows: ReturnType<typeof lunch>[], force = false) =>
    tab.runBootstrap(
      'home',
      async () => ({ ...page('second', `s${seq}`), anchor_seq: seq, observed_seq: seq, rows }),
      force,
    )
  await download(7, [lunch('a', { version: 3 }), lunch('b', { version: 3 })])
  await download(9, [lunch('a', { version: 1 })], true)
  expect(tab.listBookRows()).toMatchObject([{ id: 'a', version: 1 }])

  const payload = lunch('b', { version: 2 })
  const change = { seq: 10, entity_type: 'transaction', entity_id: 'b', action: 'CREATE', payload }
  await tab.applyDeltaPage([change], 10)
  expect(tab.listBookRows()).toHaveLength(2)
})
