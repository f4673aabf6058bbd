import type { FastifyRequest } from 'fastify'
import { formatLocalDate } from '@/ledger/calendar'
import {
  HoldingFields,
  QuoteQuestion,
  Redemption,
  TopUp,
  type HoldingBooked,
  type PortfolioHolding,
  type PortfolioSummary,
  type QuotePreview,
} from '@/protocol/vault'
import type { Database } from '../database/database'
import { asks, names, needs, takes, type App } from '../requests/routes'
import { requireVault, type VaultTokens } from '../vault/tokens'
import { bookOnce } from './book-once'
import { changeHolding, newHolding, redeem, topUp } from './holding'
import { addHolding, findHolding, listHoldings, removeHolding, saveHolding } from './portfolio'
import { describeHolding, summarize } from './valuation'

export function portfolioRoutes(members: App, database: Database, vaults: VaultTokens) {
  members.register(async (app: App) => {
    requireVault(app, vaults)

    app.get('/api/v1/portfolio/summary', needs('membership'), summaryOf)
    // Without a source of quotes there is nothing to fetch: the same is worked out again.
    app.post('/api/v1/portfolio/refresh', needs('membership'), summaryOf)
    app.get(
      '/api/v1/portfolio/quote-preview',
      needs('membership', asks(QuoteQuestion)),
      (): QuotePreview => ({ success: false }),
    )

    app.post(
      '/api/v1/portfolio/holdings',
      needs('membership', takes(HoldingFields)),
      (request): PortfolioHolding =>
        bookOnce(database, request, () => {
          const today = formatLocalDate()
          const holding = addHolding(database, ownerOf(request), newHolding(request.body, today))
          return describeHolding(holding, today)
        }),
    )

    app.put(
      '/api/v1/portfolio/holdings/:id',
      needs('membership', takes(HoldingFields, 'id')),
      (request): PortfolioHolding =>
        database.transaction(() => {
          const { id, ...holding } = findHolding(database, ownerOf(request), request.params.id)
          const today = formatLocalDate()
          return describeHolding(
            saveHolding(database, id, changeHolding(holding, request.body, today)),
            today,
          )
        }),
    )

    app.delete('/api/v1/portfolio/holdings/:id', needs('membership', names('id')), (request) => {
      removeHolding(database, findHolding(database, ownerOf(request), request.params.id).id)
      return { status: 'ok' }
    })

    app.post(
      '/api/v1/portfolio/holdings/:id/topup',
      needs('membership', takes(TopUp, 'id')),
      (request): HoldingBooked =>
        bookOnce(database, request, () => {
          const { id, ...holding } = findHolding(database, ownerOf(request), request.params.id)
          const today = formatLocalDate()
          const after = saveHolding(database, id, topUp(holding, request.body.amount, today))
          return { message: '追加申购成功', holding: describeHolding(after, today) }
        }),
    )

    app.post(
      '/api/v1/portfolio/holdings/:id/redeem',
      needs('membership', takes(Redemption, 'id')),
      (request): HoldingBooked =>
        bookOnce(database, request, () => {
          const { id, ...holding } = findHolding(database, ownerOf(request), request.params.id)
          const today = formatLocalDate()
          const after = saveHolding(database, id, redeem(holding, request.body.redeem_units, today))
          return { message: '赎回成功', holding: describeHolding(after, today) }
        }),
    )
  })

  const summaryOf = (request: FastifyRequest): PortfolioSummary =>
    summarize(listHoldings(database, ownerOf(request)), formatLocalDate())
}

const ownerOf = ({ user, book }: FastifyRequest) => ({ userId: user.id, bookId: book.id })
