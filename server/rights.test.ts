import { expect, test, vi } from 'vitest'
import { ASKERS, openFamily } from './testing/family'
import { OURS } from './testing/family-things'
import { WHAT_OPERATORS_ASK } from './testing/what-operators-ask'
import { WHO_MAY_ASK, type Need } from './testing/who-may-ask'

// The real check takes long, on purpose.
vi.mock(import('./people/passwords'), async (original) => ({
  ...(await original()),
  isPassword: async (typed, kept) => typed === kept,
}))

// So does reading a picture.
vi.mock(import('./pictures/read-pictures'), () => ({
  createPictureReader: () => (_picture, _cancelled, read) => read(async () => []),
}))

// A month after the family's last record.
vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-15') })

const { routes, ask } = await openFamily()

const CHANGES: Need[] = ['add', 'edit', 'add or edit', 'delete', 'manage', 'clear']

/** The owner comes last. */
const PEOPLE = ['nobody', 'outsider', 'leaver', 'onlooker', 'ours']

test('it is settled whom each route is for', () => {
  const settled = [...WHO_MAY_ASK, ...WHAT_OPERATORS_ASK].map(([request]) =>
    request.replace(/\?.*|=[\w-]+/g, ''),
  )
  const missing = routes.filter((route) => !settled.includes(route))
  const hint = `Say in server/testing/who-may-ask.ts whom it is for, such as ['${missing[0]}', 'edit'], or beside it for operators`
  expect(missing, hint).toEqual([])
  expect(settled.filter((route) => !routes.includes(route))).toEqual([])
})

test.each(WHO_MAY_ASK)('%s takes %s', async (request, need, body) => {
  // To routes that are about no book, the members are people like any other.
  const askers = need === 'nothing' || need === 'login' ? PEOPLE : Object.keys(ASKERS)
  for (const person of askers) {
    const { status, text } = await ask(person, request, 'ours', body)
    const isGranted = status !== 401 && status !== 403
    const hint = `Is it granted to ${person}? ${status} ${text}`
    expect(isGranted, hint).toBe([need].flat().every((one) => ASKERS[person]!.includes(one)))
    if (person === 'leaver' && !isGranted) expect(text).toContain('BOOK_LEFT')
  }
})

test.each(WHO_MAY_ASK)('%s neither shows nor changes what is ours', async (request, need, body, usual) => {
  for (const person of PEOPLE.slice(0, -1)) {
    // Someone may get past a check with a book of their own and still reach for what is ours.
    const attempts: [book: string, body?: object][] = [
      ['ours', body],
      ['ours', { ...body, book_id: person }],
      [person, body],
      [person, { ...body, book_id: 'ours' }],
    ]
    for (const attempt of attempts) {
      const { text, changes } = await ask(person, request, ...attempt)
      expect(text, `Shown to ${person}`).not.toMatch(person === 'onlooker' ? /secret of ours/ : OURS)
      expect(changes, `Changed by ${person}`).toEqual([])
    }
  }

  // Others prove nothing with a request that fails for its owner too, or changes nothing.
  const { status, text, changes } = await ask('ours', request, 'ours', body)
  if (need !== 'nothing') expect(status, `The request lacks something: ${text}`).toBe(usual ?? 200)
  if ([need].flat().some((one) => CHANGES.includes(one)))
    expect(changes, 'Not even changed by ours').not.toEqual([])
  expect(text, 'Shown to ours').not.toMatch(/secret of onlooker/)
})
