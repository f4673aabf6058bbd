/*
 * Answers a search in three steps: the filters are read, the keeper brings the index up to date,
 * and one page is cut from the matches. The latest matches are kept between calls, so turning a
 * page need not search again. Because others get a turn during the work, the user, the signal and
 * the cursor are checked again after waiting, and a search that is out of date ends in an
 * `AbortError`.
 */
import { deepEqual } from '@/base/deep-equal'
import { finishInSlices, nextTurn } from '@/base/slices'
import { findMatches, isNarrower, type Matches } from './find-matches'
import {
  createIndexKeeper,
  searchAborted,
  type CurrentIndex,
  type EntryLists,
  type RowSource,
} from './index-keeper'
import { readPage, readSearchQuery, type LocalSearchFilters, type SearchQuery } from './search-query'
import { searchDays, type LocalSearchResult } from './search-result'

interface SearchSource<Cursor> extends RowSource<Cursor> {
  isRowCursorCurrent(cursor: Cursor): boolean
}

/** Further pages are cut from the latest matches, and a longer keyword is sought among them. */
interface LatestMatches extends Matches {
  revision: number
  query: SearchQuery
  currency: string
}

/** Searches the records on the device. The first search makes an index; `forgetLedger` drops it. */
export function createLocalSearch<Cursor>(source: SearchSource<Cursor>) {
  const keeper = createIndexKeeper(source)
  let latest: LatestMatches | undefined

  async function searchLocalLedger(
    filters: LocalSearchFilters,
    currency: string,
    lists: EntryLists,
    signal?: AbortSignal,
  ): Promise<LocalSearchResult> {
    const query = readSearchQuery(filters)
    const { page, page_size } = readPage(filters)
    const ledger = source.scope()
    const assertWanted = () => {
      if (signal?.aborted || source.scope() !== ledger) throw searchAborted()
    }
    // A search already given up ends here, before it can start an index.
    assertWanted()
    const current = await keeper.currentIndex(lists, assertWanted)
    const { rows, stats } = await matchesOf(query, currency, current, assertWanted)
    // Page 2 of 20 ends at 40: it shows rows 20 to 39, and more follow if there are over 40.
    const end = page * page_size
    return {
      ...stats,
      page,
      page_size,
      has_more: end < rows.length,
      source: 'local',
      coverage_count: current.index.byId.size,
      revision: String(current.revision),
      currency,
      days: searchDays(rows.slice(end - page_size, end), currency),
    }
  }

  async function matchesOf(
    query: SearchQuery,
    currency: string,
    { index, cursor, revision }: CurrentIndex<Cursor>,
    assertWanted: () => void,
  ): Promise<Matches> {
    const earlier = latest?.revision === revision ? latest : undefined
    // The totals depend on the currency, so the same query in another one is counted again.
    if (earlier?.currency === currency && deepEqual(earlier.query, query)) return earlier

    const assertCurrent = () => {
      assertWanted()
      if (!source.isRowCursorCurrent(cursor)) throw searchAborted()
    }
    const turn = async () => {
      await nextTurn()
      assertCurrent()
    }
    const candidates = earlier && isNarrower(query, earlier.query) ? earlier.days : index.days
    const matches = await finishInSlices(findMatches(candidates, query, currency), turn)
    // Checked once more after the last slice, so that matches of changed records are neither kept
    // nor returned.
    assertCurrent()
    latest = { ...matches, revision, query, currency }
    return latest
  }

  function forgetLedger() {
    keeper.forget()
    latest = undefined
  }

  return { searchLocalLedger, forgetLedger }
}
