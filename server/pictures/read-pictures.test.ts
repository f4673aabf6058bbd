/*
 * Checks the order in which one reader serves two owners; the callbacks never call `look`, so no
 * Tesseract thread starts.
 */
import { expect, test } from 'vitest'
import { createPictureReader } from './read-pictures'

const PICTURE = Buffer.from('89504e470d0a1a0a0000000d494844520000000100000001', 'hex')

test('however many pictures somebody sends, others wait for one of them', async () => {
  const read = createPictureReader({ addHook: () => {} } as never)
  const order: string[] = []
  const send = (owner: string, name: string) =>
    read(PICTURE, new AbortController().signal, async () => void order.push(name), owner)
  await Promise.all([send('eve', 'first'), send('eve', 'second'), send('eve', 'third'), send('lin', 'lunch')])
  // Eve's second picture joins the common queue only after her first is done, and Lin's already
  // waits there.
  expect(order).toEqual(['first', 'lunch', 'second', 'third'])
})
