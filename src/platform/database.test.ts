import { expect, test } from 'vitest'
import { Failure } from '@/base/failure'
import { answer, smallDatabase } from './database'

const notes = smallDatabase('notes', { pages: { keyPath: 'id', indexes: { book: 'book' } } })
const put = (...pages: object[]) =>
  notes('readwrite', (transaction) => {
    for (const page of pages) transaction.objectStore('pages').put(page)
  })
const idsOf = (book: string) =>
  notes('readonly', (transaction) => answer(transaction.objectStore('pages').index('book').getAllKeys(book)))

test('a small database keeps what one work has written, or nothing of it', async () => {
  await put({ id: 1, book: 'a' }, { id: 2, book: 'b' })
  expect(await idsOf('a')).toEqual([1])
  await expect(put({ id: 3, book: 'a' }, { book: 'a' })).rejects.toMatchObject({ name: 'DataError' })
  const refused = notes('readwrite', async (transaction) => {
    await answer(transaction.objectStore('pages').put({ id: 4, book: 'a' }))
    throw new Failure('不能这样')
  })
  await expect(refused).rejects.toThrow('不能这样')
  expect(await idsOf('a')).toEqual([1])
})
