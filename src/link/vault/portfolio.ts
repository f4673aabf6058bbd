/*
 * Sends the requests about holdings, their summary and their quotes for the active book, which is
 * read anew at each call. They go through askInVault, which passes its arguments on to ask and
 * rewrites just one kind of refusal, that of a locked vault.
 */
import { codeOf, Failure } from '@/base/failure'
import type { HoldingFields, Redemption, TopUp } from '@/protocol/vault'
import { getActiveBookId } from '@/storage/active-book'
import { purgeLegacyVaultCaches } from '@/storage/store/legacy-vault-caches'
import { VAULT_LOCKED } from '../requests/api-errors'
import { ask } from '../requests/ask'

// What a person has invested within the active book. It opens with the vault: a refusal for want of it locks the vault
// here before the answer is read.

export async function fetchPortfolioSummary() {
  // Awaited first, so if the purge fails the summary fails too and no request is sent.
  await purgeLegacyVaultCaches()
  return askInVault('GET /api/v1/portfolio/summary', { book_id: getActiveBookId() }, '获取投资持仓汇总失败')
}

/**
 * Creating, topping up and redeeming carry `once`: doing one of them twice is not the same as
 * doing it a single time, unlike an update with the same fields.
 */
export const createHolding = (body: HoldingFields) =>
  askInVault(
    'POST /api/v1/portfolio/holdings',
    { once: true, book_id: getActiveBookId(), body },
    '录入持仓标的失败',
  )

export const updateHolding = (id: string, body: HoldingFields) =>
  askInVault(
    'PUT /api/v1/portfolio/holdings/:id',
    { book_id: getActiveBookId(), id, body },
    '更新持仓信息失败',
  )

export const deleteHolding = (id: string) =>
  askInVault('DELETE /api/v1/portfolio/holdings/:id', { book_id: getActiveBookId(), id }, '移除持仓标的失败')

export const topUpHolding = (id: string, body: TopUp) =>
  askInVault(
    'POST /api/v1/portfolio/holdings/:id/topup',
    { once: true, book_id: getActiveBookId(), id, body },
    '追加购买理财失败',
  )

export const redeemHolding = (id: string, body: Redemption) =>
  askInVault(
    'POST /api/v1/portfolio/holdings/:id/redeem',
    { once: true, book_id: getActiveBookId(), id, body },
    '活期理财赎回失败',
  )

export const refreshPortfolioQuotes = () =>
  askInVault('POST /api/v1/portfolio/refresh', { book_id: getActiveBookId() }, '对账刷新行情失败')

/** Nothing when there is no answer. */
export const previewQuote = (symbol: string) =>
  askInVault(
    'GET /api/v1/portfolio/quote-preview',
    { book_id: getActiveBookId(), query: { symbol } },
    '',
  ).catch(() => null)

const LOCKED = '投资金库安全凭证已锁定，请在金库首页输入 4 位 PIN 码解锁后重试保存'

/**
 * Has the type of ask itself, so routes, options and answers stay checked. The functions above may
 * use this const because they run only after the module has been evaluated.
 */
const askInVault: typeof ask = (...request) =>
  ask(...request).catch((cause) => {
    // The new Failure keeps the code, so a caller can still recognise a locked vault, and the
    // first error as its cause. Other errors pass through unchanged.
    throw codeOf(cause) === VAULT_LOCKED ? new Failure(LOCKED, { code: VAULT_LOCKED, cause }) : cause
  })
