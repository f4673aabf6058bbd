import { builtinSkins } from '@/ledger/skins/catalogue'
import { skinRow } from '@/ledger/skins/skin-row'
import { SkinsQuestion } from '@/protocol/skins'
import type { Household } from '../household'
import { bookPoints, pointsOf } from '../people/points'
import { giveSkin, requireSkin, skinsOf } from '../people/skins'
import { assertOn, skinsOff } from '../people/worn-skins'
import { chooseSkin } from '../preferences/preferences'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { publicSkins } from './versions'

/** All that a family has. The rest would come far above the place where somebody asked for more. */
const PAGE = 500

export function skinRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/skins', { asks: SkinsQuestion }, ({ user, headers, query: { offset = 0 } }) => {
    const owned = skinsOf(database, user.id)
    // Older pages can wear no skin from a package, and say nothing of any schema.
    const made = headers['x-hehe-skin-schema'] ? publicSkins(database, user.id) : []
    const off = skinsOff(database)
    const skins = [...builtinSkins.map((skin) => skinRow(skin, owned.has(skin.id))), ...made].filter(
      ({ id }) => !off.has(id),
    )
    const next_offset = offset + PAGE
    return {
      data: skins.slice(offset, next_offset),
      has_more: next_offset < skins.length,
      next_offset,
    }
  })

  serve(app, 'POST /api/skins/:id/apply', {}, ({ user, params }) => {
    chooseSkin(database, user.id, params.id)
    return { status: 'ok' }
  })

  // Always for good, whatever else is asked for.
  serve(app, 'POST /api/skins/:id/exchange-points', { once: true }, ({ user, params }) => {
    const { id, name, permanentPointsPrice: price } = requireSkin(params.id)
    assertOn(database, id)
    const points = pointsOf(database, user.id, 'points')
    if (skinsOf(database, user.id).has(id)) return { message: '这款装扮已经是您的，没有再扣积分', points }
    if (!price) throw new Refusal(409, '这款装扮不用积分兑换')
    if (points < price) throw new Refusal(409, `积分不足，还差 ${price - points} 积分`)
    bookPoints(database, user.id, { points: -price, reason: `兑换装扮「${name}」` })
    giveSkin(database, user.id, id, { type: 'POINTS', reason: `${price} 积分兑换` })
    return { message: '兑换成功', points: points - price }
  })
}
