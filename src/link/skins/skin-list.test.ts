import { beforeEach, expect, test } from 'vitest'
import { findBuiltinSkin } from '@/ledger/skins/catalogue'
import { skinRow } from '@/ledger/skins/skin-row'
import { getPointsCenter } from '../points/points'
import { answerRequests, emptyDevice, later, refusal, signInHere } from '../test-household'
import { exchangeSkinWithPoints, getSkinList, loadMoreSkins, loadSkins } from './skin-list'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

const pageOf = (ids: string[], next_offset?: number) => ({
  data: ids.map((id) => skinRow(findBuiltinSkin(id)!)),
  has_more: next_offset !== undefined,
  next_offset: next_offset ?? 0,
})
const shown = () => getSkinList().data.map(({ id, is_owned }) => (is_owned ? `${id}, theirs` : id))

test('what was bought stays theirs without a network, for them alone', async () => {
  answerRequests({
    'GET /api/skins': pageOf(['deep_ocean', 'cherry']),
    'POST /api/skins/deep_ocean/exchange-points': { message: '兑换成功', points: 20 },
  })
  await loadSkins()
  expect(await exchangeSkinWithPoints('deep_ocean')).toBe('兑换成功')
  answerRequests({ 'GET /api/skins': refusal(503) })
  await expect(loadSkins()).rejects.toThrow()
  expect(shown()).toEqual(['deep_ocean, theirs', 'cherry, theirs'])
  expect(getPointsCenter().points).toBe(20)

  await signInHere({ userId: 'user-2' })
  expect(shown()).toContain('deep_ocean')
  expect(shown()).not.toContain('omni_boy')
})

test('a list that was asked for before a purchase does not undo it', async () => {
  const answer = later<object>()
  answerRequests({
    'GET /api/skins': () => answer.promise,
    'POST /api/skins/deep_ocean/exchange-points': { message: '兑换成功', points: 20 },
  })
  const asked = loadSkins()
  await exchangeSkinWithPoints('deep_ocean')
  answer.settle(pageOf(['deep_ocean']))
  await asked
  expect(shown()).toContain('deep_ocean, theirs')
})

test('further skins follow those that are known, each once', async () => {
  const sent = answerRequests({
    'GET /api/skins': ({ query }: { query: Record<string, string> }) =>
      query.offset === '0' ? pageOf(['cherry', 'space'], 2) : pageOf(['space', 'matcha']),
  })
  await loadSkins()
  expect(getSkinList().has_more).toBe(true)
  await loadMoreSkins()
  expect(shown()).toEqual(['cherry, theirs', 'space, theirs', 'matcha, theirs'])
  expect(getSkinList().has_more).toBe(false)
  expect(sent.map(({ query }) => query.offset)).toEqual(['0', '2'])
})
