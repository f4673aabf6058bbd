import { expect, test } from 'vitest'
import { createDisposables } from '@/platform/disposables'
import { details, open, show } from '../navigation'
import { followLinks } from './follow-links'

test('a record that somebody has begun stays open, and takes the type that the address asks for', () => {
  const scope = createDisposables()
  show('keypad', { initialType: 'EXPENSE' })
  followLinks(scope, new URLSearchParams('view=asset&modal=budget'))
  expect([open.keypad, open.budget]).toEqual([true, undefined])
  followLinks(scope, new URLSearchParams('modal=keypad&type=INCOME'))
  expect([open.keypad, details.keypad]).toEqual([true, expect.objectContaining({ initialType: 'INCOME' })])
  scope.dispose()
})
