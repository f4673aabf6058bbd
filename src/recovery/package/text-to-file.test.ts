/*
 * Checks that a text cut into parts for a file reads back unchanged.
 */
import { expect, test } from 'vitest'
import { textToFile } from './text-to-file'

test('a long text comes back from its file, also where a part ends in the middle of a character', async () => {
  // An emoji takes two code units, so without a prefix the cut at 2 ** 20 falls between two of
  // them. One unit in front moves it into the middle of a pair.
  for (const before of ['', '面']) {
    const text = before + '🍜'.repeat(2 ** 20)
    expect((await (await textToFile(text)).text()) === text).toBe(true)
  }
})
