/*
 * Exercises loading, refreshing and saving scheduled plans against an in-memory server whose list
 * the tests also edit directly, standing in for other devices. Saving returns once the device has
 * the change, while the sync runs on unawaited, so tests wait until the note of unsent ids has
 * gone before they look at the server. The expected orders follow from the merge: plans new to the
 * server first, edited ones in their places, deleted ones dropped.
 */
import { flushPromises } from '@vue/test-utils'
import type { ScheduledPlan } from '@/protocol/scheduled-plans'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { setActiveBook } from '@/storage/active-book'
import { live } from '@/storage/live'
import { answerRequests, emptyDevice, later, signInHere, until, type SentRequest } from '../test-household'
import {
  getCachedPlans,
  loadScheduledPlans,
  refreshScheduledPlans,
  saveScheduledPlans,
} from './scheduled-plans'
import { planServer, rent } from './test-plans'

/**
 * Holds the ids still to be sent, beside the list, whose key is the same without `:dirty`. It is
 * removed once no id is left.
 */
const DIRTY = 'cq_scheduled_plans:u:user-1:b:book-1:dirty'

const [RENT, PAY, PHONE, GYM] = ['rent', 'pay', 'phone', 'gym'].map((id) => rent({ id })) as [
  ScheduledPlan,
  ScheduledPlan,
  ScheduledPlan,
  ScheduledPlan,
]
const idsOf = (plans?: ScheduledPlan[]) => plans?.map(({ id }) => id)
const save = (change: (plans: ScheduledPlan[]) => ScheduledPlan[]) => saveScheduledPlans('book-1', change)
/**
 * Also true before anything was changed, so it tells something only after a save or a prepared
 * note.
 */
const isConfirmed = () => localStorage.getItem(DIRTY) === null

const refuseWrite = () => {
  throw new DOMException('full', 'QuotaExceededError')
}

const add = (plan: ScheduledPlan) => (plans: ScheduledPlan[]) => [plan, ...plans]
const remove = (gone: ScheduledPlan) => (plans: ScheduledPlan[]) => plans.filter(({ id }) => id !== gone.id)
const rename = (id: string, title: string) => (plans: ScheduledPlan[]) =>
  plans.map((plan) => (plan.id === id ? { ...plan, title } : plan))

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

describe('two devices', () => {
  test('keep what either adds, edits and deletes', async () => {
    const server = planServer([RENT, PAY, PHONE])
    answerRequests(server.answers)
    await loadScheduledPlans()

    // From here the 503 answers leave the changes waiting, noted as gym, rent and phone.
    server.isDown = true
    await save(add(GYM))
    await save(rename('rent', '新房租'))
    await save(remove(PHONE))
    await refreshScheduledPlans()
    const water = rent({ id: 'water' })
    // The other device has added water and retitled pay. It still has phone and the old title of
    // rent.
    server.plans = [water, RENT, rent({ ...PAY, title: '年终奖' }), PHONE]

    server.isDown = false
    const shown = live(() => idsOf(getCachedPlans()))
    expect(shown.value).toEqual(['gym', 'rent', 'pay'])
    await loadScheduledPlans()
    await until(isConfirmed)

    // Gym is unknown to the server and goes first; water and the new pay are its own and stay.
    // Rent is replaced in its place by the copy from here, and phone, noted as changed but no
    // longer in the local list, drops out.
    expect(idsOf(server.plans)).toEqual(['gym', 'water', 'rent', 'pay'])
    expect(server.plans.map(({ title }) => title)).toEqual(['房租', '房租', '新房租', '年终奖'])
    expect(getCachedPlans()).toEqual(server.plans)
    await flushPromises()
    expect(shown.value).toEqual(['gym', 'water', 'rent', 'pay'])
  })

  test('that write at the same moment do not wipe each other out', async () => {
    const server = planServer([RENT])
    let isFirst = true
    const sent = answerRequests({
      ...server.answers,
      'PUT /api/preferences/scheduled-plans': (request: SentRequest) => {
        // The list changes after the GET but before the PUT is judged, so `If-Match` names a
        // version that is gone and the answer is 412. That makes the sync do a second round, which
        // merges gym into the newer list.
        if (isFirst) server.plans = [PAY, RENT]
        isFirst = false
        return server.answers['PUT /api/preferences/scheduled-plans']!(request)
      },
    })
    await save(add(GYM))
    await until(isConfirmed)
    expect(idsOf(server.plans)).toEqual(['gym', 'pay', 'rent'])
    expect(sent.map(({ method }) => method)).toEqual(['GET', 'PUT', 'GET', 'PUT'])
  })
})

test('a plan made and dropped again while the first change is on its way is gone everywhere', async () => {
  const server = planServer([RENT])
  const line = later()
  answerRequests({
    ...server.answers,
    'PUT /api/preferences/scheduled-plans': async (request: SentRequest) => {
      // Holds the answer back so that the two later saves happen after the first list was put
      // together for sending.
      await line.promise
      return server.answers['PUT /api/preferences/scheduled-plans']!(request)
    },
  })
  await loadScheduledPlans()
  await save(add(GYM))
  await save(remove(GYM))
  await save(rename('rent', '新房租'))
  // The server now takes gym, but gym is missing here and rent has another title than in what was
  // sent. Both ids therefore stay noted, and the next round deletes the one and renames the other.
  line.settle()
  await until(isConfirmed)
  expect(server.plans).toEqual([rent({ title: '新房租' })])
  expect(getCachedPlans()).toEqual(server.plans)
})

test('nothing is sent before the server’s list has been read', async () => {
  const server = planServer([RENT])
  server.isDown = true
  const sent = answerRequests(server.answers)
  expect(await loadScheduledPlans()).toBeUndefined()
  await save(add(GYM))
  await refreshScheduledPlans()
  // A failed GET ends the round before the PUT, since there is no list to lay the change on.
  // Sending gym alone would wipe out rent.
  expect(sent.every(({ method }) => method === 'GET')).toBe(true)

  server.isDown = false
  await loadScheduledPlans()
  await until(isConfirmed)
  expect(idsOf(server.plans)).toEqual(['gym', 'rent'])
})

test('the plans of one book never reach another', async () => {
  const server = planServer([RENT])
  const sent = answerRequests(server.answers)
  await loadScheduledPlans()
  setActiveBook('book-2')
  // The book is compared before the list is touched or a sync begins, which is why no request for
  // this save shows up below.
  await expect(save(remove(RENT))).rejects.toThrow('账号或账本已切换')
  await loadScheduledPlans()
  expect(sent.map(({ method, query }) => [method, query.book_id])).toEqual([
    ['GET', 'book-1'],
    ['GET', 'book-2'],
  ])
})

test('a change that finds no room on the device says so', async () => {
  const storage = localStorage
  // Only `setItem` is overridden; the real storage stays as it was and is put back at the end.
  vi.stubGlobal('localStorage', Object.create(storage, { setItem: { value: refuseWrite } }))
  await expect(save(add(GYM))).rejects.toThrow('本机存储空间不足，计划没有保存。请清理后重试。')
  vi.stubGlobal('localStorage', storage)
})

test('an older install’s list is sent whole, without its demonstration plans', async () => {
  const server = planServer([PAY])
  answerRequests(server.answers)
  localStorage.setItem(DIRTY.replace(':dirty', ''), JSON.stringify([rent({ id: 'p_rent' }), null, GYM]))
  // A number instead of a list of ids makes each stored plan count as changed, so gym is sent
  // though no id was noted. Pay stays because its id is not among them.
  localStorage.setItem(DIRTY, '1')
  expect(idsOf(await loadScheduledPlans())).toEqual(['gym'])
  await until(isConfirmed)
  expect(idsOf(server.plans)).toEqual(['gym', 'pay'])
})
