import { Failure } from '@/base/failure'

// What this page has begun in its databases. Whoever waits for it holds up all who wait behind them, and a browser can
// forget to answer: so each wait fails at the latest when no answer can come any more.

type Work = IDBOpenDBRequest | IDBTransaction
type Fail = (reason: unknown) => void

const NOT_SAVED = '本地保存未完成，请重试'
const PERHAPS_SAVED = '离开页面时没有等到保存的结果，请先核对，再决定是否重试'

/** Enough for the answers that a browser has kept for a page that was away. */
const LATE_ANSWERS_MS = 1000

const underWay = new Map<Work, Fail>()
/** Fails what was under way when the person left the page. */
let left: (() => void)[] = []

/** A promise for what `listen` hears of the work. */
export function answerTo<T>(work: Work, listen: (resolve: (answer: T) => void, fail: Fail) => void) {
  const answer = new Promise<T>((resolve, reject) => {
    underWay.set(work, reject)
    listen(resolve, reject)
  })
  const forget = () => void underWay.delete(work)
  answer.then(forget, forget)
  return answer
}

/** Waits until everything is on the disk. Fails with the reason why nothing is. */
export const endOf = (transaction: IDBTransaction) =>
  answerTo<void>(transaction, (resolve, fail) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => fail(transaction.error ?? new Failure(NOT_SAVED))
  })

/** Tells whether it was in time: what already ends by itself may land. */
export function abort(work: Work): boolean {
  try {
    // A database that is being made or changed has a transaction, too.
    const transaction = 'abort' in work ? work : work.transaction
    transaction?.abort()
    return true
  } catch {
    return false
  }
}

/** For a database that the browser has closed. */
export function failTransactionsOn(database: IDBDatabase, reason: Error) {
  for (const [work, fail] of underWay) if ('db' in work && work.db === database) fail(reason)
}

/** WebKit keeps the page that one leaves: an unfinished transaction in it would hold up every other page. */
export function leaveDatabases() {
  left = [...underWay].map(([work, fail]) => {
    const reason = new Failure(abort(work) ? NOT_SAVED : PERHAPS_SAVED)
    return () => fail(reason)
  })
}

/** Firefox tells a page that it brings back nothing of what was under way. */
export function returnToDatabases() {
  const forgotten = left
  setTimeout(() => forgotten.forEach((fail) => fail()), LATE_ANSWERS_MS)
}
