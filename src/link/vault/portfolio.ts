import type {
  HoldingBooked,
  HoldingFields,
  PortfolioHolding,
  PortfolioSummary,
  QuotePreview,
  Redemption,
  TopUp,
} from '@/protocol/vault'
import { purgeLegacyVaultCaches } from '@/storage/store/legacy-vault-caches'
import { serverPath, withQuery } from '../requests/addresses'
import { responseErrorMessage } from '../requests/api-errors'
import { askServer, get, keyedBy, post, remove, type ServerRequest } from '../requests/ask-server'
import { bookFetch } from '../requests/book-fetch'

// What a person has invested within the active book. It opens with the vault: a refusal for want of it locks the vault
// here before the answer is read. Whatever books money takes a key of the caller's: the server books each key once, so a
// second try after a lost answer is safe as long as it carries the same one.

export async function fetchPortfolioSummary(): Promise<PortfolioSummary> {
  await purgeLegacyVaultCaches()
  return ask(get('/api/v1/portfolio/summary'), '获取投资持仓汇总失败')
}

export const createHolding = (fields: HoldingFields, key: string) =>
  ask<PortfolioHolding>(keyedBy(key, post('/api/v1/portfolio/holdings', fields)), '录入持仓标的失败')

export const updateHolding = (id: string, fields: HoldingFields) =>
  ask<PortfolioHolding>(
    { path: serverPath`/api/v1/portfolio/holdings/${id}`, method: 'PUT', body: fields },
    '更新持仓信息失败',
  )

export const deleteHolding = (id: string) =>
  ask(remove(serverPath`/api/v1/portfolio/holdings/${id}`), '移除持仓标的失败')

export const topUpHolding = (id: string, purchase: TopUp, key: string) =>
  ask<HoldingBooked>(
    keyedBy(key, post(serverPath`/api/v1/portfolio/holdings/${id}/topup`, purchase)),
    '追加购买理财失败',
  )

export const redeemHolding = (id: string, redemption: Redemption, key: string) =>
  ask<HoldingBooked>(
    keyedBy(key, post(serverPath`/api/v1/portfolio/holdings/${id}/redeem`, redemption)),
    '活期理财赎回失败',
  )

export const refreshPortfolioQuotes = () =>
  ask<PortfolioSummary>(post('/api/v1/portfolio/refresh'), '对账刷新行情失败')

/** Nothing when there is no answer. */
export const previewQuote = (symbol: string) =>
  ask<QuotePreview>(get(withQuery('/api/v1/portfolio/quote-preview', { symbol })), '').catch(() => null)

const LOCKED = '投资金库安全凭证已锁定，请在金库首页输入 4 位 PIN 码解锁后重试保存'

const ask = <Answer>(request: ServerRequest, failure: string) =>
  askServer<Answer>(bookFetch, request, (reply) =>
    reply.status === 423 ? LOCKED : responseErrorMessage(reply, failure),
  )
