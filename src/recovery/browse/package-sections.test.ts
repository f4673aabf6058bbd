/*
 * Opens a packed test ledger and checks that its records get readable titles and that a picture's
 * text leaves out its bytes.
 */
import { expect, test } from 'vitest'
import { parseRecoveryPackage } from '../package/parse-package'
import { packageText } from '../package/test-package'
import { faceOf, listSections, recordsOf, recordText } from './package-sections'

test('each record of a package has a name, and pictures stand without their bytes', async () => {
  const opened = await parseRecoveryPackage(await packageText())
  const names = listSections(opened).flatMap(({ value }) =>
    recordsOf(opened, value).map((record) => `${value}: ${faceOf(value, record).title}`),
  )
  expect(names).toEqual(
    expect.arrayContaining([
      'transactions: 面 "大碗"\n🍜',
      'conflicts: 面 "大碗"\n🍜',
      'local_attachments: 小票.jpg',
    ]),
  )
  // A title built from a field that is absent would contain this word.
  expect(names.join()).not.toContain('undefined')
  // The payload has an id but no name, and its list of `orders` is what makes this a change of
  // sorting.
  const order = {
    action: 'UPDATE',
    entity_type: 'category',
    payload: { id: 'food', orders: [{ id: 'food' }] },
  }
  expect(faceOf('outbox_events', order).title).toBe('分类排序')
  const [picture] = recordsOf(opened, 'local_attachments')
  expect(recordText('local_attachments', picture!)).not.toContain('data:')
})
