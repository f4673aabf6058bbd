import { afterEach, expect, test, vi } from 'vitest'
import { saveFile } from './save-file'

afterEach(() => vi.useRealTimers())

test('a file can still be fetched after the click, and leaves nothing behind', () => {
  vi.useFakeTimers()
  const release = vi.spyOn(URL, 'revokeObjectURL')
  saveFile('五月.csv', new Blob(['日期']))
  expect(release).not.toHaveBeenCalled()
  vi.runAllTimers()
  expect(release).toHaveBeenCalledOnce()
  expect(document.querySelector('a')).toBeNull()
})
