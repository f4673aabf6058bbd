import { expect, test } from 'vitest'
import { takeStartParameters } from './start-parameters'

test('what the address asks is asked once; the way back and what others read there stay', () => {
  history.replaceState({ step: 2 }, '', '/ledger?sub_tab=chart&view=asset&invite=%20ab12#top')
  expect(takeStartParameters().get('view')).toBe('asset')
  expect([location.pathname + location.search + location.hash, history.state]).toEqual([
    '/ledger?sub_tab=chart#top',
    { step: 2 },
  ])
  expect(localStorage.getItem('cq_pending_invite')).toBe('AB12')
  expect(takeStartParameters().get('view')).toBeNull()
})
