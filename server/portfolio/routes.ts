/*
 * Serves the portfolio over HTTP, with an open vault and membership in the book required
 * throughout. A handler that changes a holding finds it for its owner, lets a function from
 * holding work out the new state, saves that and replies with its description. The date is taken
 * once per request and handed on, so that booking and description agree even around midnight.
 */
import type { FastifyRequest } from 'fastify'
import { formatLocalDate } from '@/ledger/calendar'
import { HoldingFields, QuoteQuestion, Redemption, TopUp, type PortfolioSummary } from '@/protocol/vault'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { requireVault } from '../vault/tokens'
import { changeHolding, newHolding, redeem, topUp } from './holding'
import { addHolding, findHolding, listHoldings, removeHolding, saveHolding } from './portfolio'
import { findQuotes } from './quotes'
import { describeHolding, describeQuote, summarize } from './valuation'

/**
 * Just the parts of a request that name the owner, so that handlers with different bodies can
 * share ownerOf.
 */
type Owned = Pick<FastifyRequest, 'user' | 'book'>

export function portfolioRoutes(people: App, { database, vaults }: Household) {
  people.register(async (app: App) => {
    // Fastify keeps what is hooked into a registered scope inside it, so the other routes of
    // people do not ask for a vault.
    requireVault(app, vaults)

    serve(app, 'GET /api/v1/portfolio/summary', { needs: 'membership' }, summaryOf)
    // The server fetches quotes by itself. Nobody makes it ask more often.
    serve(app, 'POST /api/v1/portfolio/refresh', { needs: 'membership' }, summaryOf)
    // Asking for one quote is enough for the change as well, since findQuotes reads one day more
    // to fill in the value before.
    serve(
      app,
      'GET /api/v1/portfolio/quote-preview',
      { needs: 'membership', asks: QuoteQuestion },
      ({ query }) => describeQuote(findQuotes(database, query.symbol.trim(), 1)[0]),
    )

    // With once, a request repeated under its key gets the first reply again and is not booked
    // twice.
    serve(
      app,
      'POST /api/v1/portfolio/holdings',
      { needs: 'membership', once: true, takes: HoldingFields },
      (request) => {
        const today = formatLocalDate()
        const holding = addHolding(database, ownerOf(request), newHolding(request.body, today))
        return describeHolding(holding, today)
      },
    )

    serve(
      app,
      'PUT /api/v1/portfolio/holdings/:id',
      { needs: 'membership', takes: HoldingFields },
      (request) =>
        database.transaction(() => {
          // Finding and saving share a transaction, so no other write can slip in between and be
          // overwritten. The id is taken off because it has its own column and does not belong in
          // the stored JSON.
          const { id, ...holding } = findHolding(database, ownerOf(request), request.params.id)
          const today = formatLocalDate()
          return describeHolding(
            saveHolding(database, id, changeHolding(holding, request.body, today)),
            today,
          )
        }),
    )

    // Deleting a holding that is already gone is answered with ok as well.
    serve(app, 'DELETE /api/v1/portfolio/holdings/:id', { needs: 'membership' }, (request) => {
      removeHolding(database, ownerOf(request), request.params.id)
      return { status: 'ok' }
    })

    // Takes an amount of money, which becomes units at the current value: 100 at a value of 3 adds
    // 33.33333333.
    serve(
      app,
      'POST /api/v1/portfolio/holdings/:id/topup',
      { needs: 'membership', once: true, takes: TopUp },
      (request) => {
        const { id, ...holding } = findHolding(database, ownerOf(request), request.params.id)
        const today = formatLocalDate()
        const after = saveHolding(database, id, topUp(holding, request.body.amount, today))
        return { message: '追加申购成功', holding: describeHolding(after, today) }
      },
    )

    // Takes units, not money: 100 units at a value of 3 pay out 300.
    serve(
      app,
      'POST /api/v1/portfolio/holdings/:id/redeem',
      { needs: 'membership', once: true, takes: Redemption },
      (request) => {
        const { id, ...holding } = findHolding(database, ownerOf(request), request.params.id)
        const today = formatLocalDate()
        const after = saveHolding(database, id, redeem(holding, request.body.redeem_units, today))
        return { message: '赎回成功', holding: describeHolding(after, today) }
      },
    )
  })

  // Stands below the register call, whose callback Fastify runs later, so it is defined by the
  // time the routes use it.
  const summaryOf = (request: Owned): PortfolioSummary =>
    summarize(listHoldings(database, ownerOf(request)), formatLocalDate())
}

const ownerOf = ({ user, book }: Owned) => ({ userId: user.id, bookId: book.id })
