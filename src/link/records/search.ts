import { Failure } from '@/base/failure'
import { createLocalSearch } from '@/ledger/search/local-search'
import type { LocalSearchFilters } from '@/ledger/search/search-query'
import type { LocalSearchResult } from '@/ledger/search/search-result'
import { listen } from '@/platform/events'
import type { SearchQuestion } from '@/protocol/records'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { ensureRepositoryReady } from '@/storage/session'
import { followRows, isRowCursorCurrent, type RowChangeCursor } from '@/storage/views'
import { getCurrentBookCurrency } from '../books/books'
import { getEntryMetadata } from '../metadata/entry-metadata'
import { NO_ANSWER } from '../requests/api-errors'
import { ask } from '../requests/ask'

export interface SearchFilters extends LocalSearchFilters, SearchQuestion {
  /** The records on the device, or those that the server has. */
  source?: 'local' | 'cloud'
}

type Found = 'days' | 'total_count' | 'expense_count' | 'income_count' | 'total_expense' | 'total_income'

/** One page of what was found, with the totals of all that was found. */
export interface SearchPage extends Pick<LocalSearchResult, Found | 'has_more' | 'currency'> {
  source: 'local' | 'cloud'
  next_cursor?: string | null
  /** Of a local search: how many records it covered, and which state of the ledger its pages belong to. */
  coverage_count?: number
  revision?: string
}

const LEDGER_LEFT = ['auth:logout', 'auth:login', 'sync:book_changed']
const CLOUD_LIMIT_MS = 8_000
const CLOUD_UNREACHABLE = '无法查询云端历史，本机搜索仍可用'

let localSearch: ReturnType<typeof createLocalSearch<RowChangeCursor>> | undefined

export async function searchTransactions(filters: SearchFilters, signal?: AbortSignal): Promise<SearchPage> {
  if (filters.source === 'cloud') return searchCloud(filters, signal)
  const identity = captureIdentity()
  await ensureRepositoryReady()
  if (signal?.aborted || !isIdentityCurrent(identity)) throw new Failure('搜索范围已改变')
  const { searchLocalLedger } = (localSearch ??= openLocalSearch())
  return searchLocalLedger(filters, getCurrentBookCurrency(), getEntryMetadata(), signal)
}

function openLocalSearch() {
  const search = createLocalSearch<RowChangeCursor>({
    scope: () => JSON.stringify(captureIdentity()),
    readRowChanges: followRows,
    isRowCursorCurrent,
  })
  for (const event of LEDGER_LEFT) listen(event, search.forgetLedger)
  return search
}

async function searchCloud(filters: SearchFilters, signal?: AbortSignal): Promise<SearchPage> {
  const asked = Object.entries(filters).filter(([name, value]) => value && !['source', 'page'].includes(name))
  const query: SearchQuestion = { ...Object.fromEntries(asked), cursor_mode: 'true' }

  try {
    const { data } = await ask(
      'GET /api/transactions/search',
      { book_id: getActiveBookId(), query },
      CLOUD_UNREACHABLE,
      { signal, patience: CLOUD_LIMIT_MS },
    )
    return {
      ...data,
      total_expense: data.total_expense_decimal ?? data.total_expense,
      total_income: data.total_income_decimal ?? data.total_income,
      source: 'cloud',
    }
  } catch (error) {
    const isRefused = error instanceof Failure && error.code !== NO_ANSWER
    if (isRefused || signal?.aborted) throw error
    throw new Failure(CLOUD_UNREACHABLE, { cause: error })
  }
}
