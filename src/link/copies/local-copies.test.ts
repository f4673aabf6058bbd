import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { live } from '@/storage/live'
import { readCopy, writeCopy } from './local-copies'

test('screens look again after a new copy, and not after one that says the same', async () => {
  const read = vi.fn(() => readCopy<string[]>('accounts'))
  const shown = live(read)
  const readAfter = async (copy: string[]) => {
    writeCopy('accounts', copy)
    await flushPromises()
    return shown.value
  }
  expect(await readAfter(['微信'])).toEqual(['微信'])
  const looks = read.mock.calls.length
  expect(await readAfter(['微信'])).toEqual(['微信'])
  expect(read).toHaveBeenCalledTimes(looks)
  expect(await readAfter(['微信', '现金'])).toEqual(['微信', '现金'])
})
