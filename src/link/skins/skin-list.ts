import { builtinSkins } from '@/ledger/skins/catalogue'
import { skinRow } from '@/ledger/skins/skin-row'
import type { SkinsPage } from '@/protocol/skins'
import { readCopy, writeCopy } from '../copies/local-copies'
import { scopedStorageKey } from '../copies/scoped-keys'
import { explainPurchase, getPointsCenter, keepPointsCenter } from '../points/points'
import { ask } from '../requests/ask'

// The skins that the server offers this person, and which of them are theirs: kept for the time without a network.

/** What anybody is offered, as long as the server has never told. */
const FOR_ANYBODY: SkinsPage = {
  data: builtinSkins.filter((skin) => !skin.isExclusive).map((skin) => skinRow(skin)),
  has_more: false,
  next_offset: 0,
}

const listKey = () => scopedStorageKey('cq_skin_list', false)
const keepList = (list: SkinsPage) => writeCopy(listKey(), list)

export const isSkinListKnown = () => readCopy(listKey()) !== undefined
export const getSkinList = () => readCopy<SkinsPage>(listKey()) ?? FOR_ANYBODY

/** Rises with every purchase: what was asked before may not know of it. */
let purchases = 0

export async function loadSkins() {
  const before = purchases
  const page = await askFrom(0)
  if (before === purchases) keepList(page)
}

export async function loadMoreSkins() {
  const page = await askFrom(getSkinList().next_offset)
  const known = getSkinList().data
  const fresh = page.data.filter(({ id }) => !known.some((skin) => skin.id === id))
  keepList({ ...page, data: [...known, ...fresh] })
}

const askFrom = (offset: number) =>
  ask('GET /api/skins', { query: { offset } }, '获取装扮列表失败', { patience: 5_000 })

/** Pays for a skin, which is theirs for good from then on. Gives a sentence for the person. */
export async function exchangeSkinWithPoints(id: string): Promise<string> {
  const switched = '账号已切换，请在原账号核对兑换结果'
  const sent = { id, once: true } as const
  const { message, points } = await ask('POST /api/skins/:id/exchange-points', sent, '积分兑换失败', {
    switched,
  }).catch(explainPurchase)
  purchases++
  const { data, ...rest } = getSkinList()
  keepList({ ...rest, data: data.map((skin) => (skin.id === id ? { ...skin, is_owned: true } : skin)) })
  keepPointsCenter({ ...getPointsCenter(), points })
  return message
}
