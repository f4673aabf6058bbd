import { Failure } from '@/base/failure'
import { nextTurn } from '@/base/slices'
import { appStorage, storedUserId } from '@/platform/app-storage'
import { tellChange } from './live'
import { emptyMemory, readMemory, refreshMemory, type LedgerMemory } from './session-memory'
import { LocalStore } from './store/store'
import type { Touched } from './store/store-transaction'

/** Owns the local ledger of one user for as long as the login stays the same. */
export interface LedgerSession extends LedgerMemory {
  userId: string
  token: string
  repo: LocalStore
  /** True while the memory holds what the store holds. */
  hydrated: boolean
  /** True while a reading asked for by `ensureSession` waits or runs. */
  reading: boolean
  /** Ends with the last queued step, and never fails. */
  queue: Promise<unknown>
}

type Operation<T> = (store: LocalStore, session: LedgerSession) => Promise<T> | T

let current: LedgerSession | undefined
let generation = 0
let revision = 0

/** Rises with every change of the ledger in memory: what was built from it before is out of date. */
export const getRepositoryRevision = () => revision

/** Rises with every sign-in and sign-out, and not when a session opens. */
export const getSessionGeneration = () => generation

/** The session of the signed-in user. Its memory may still be empty: see `ensureRepositoryReady`. */
export function ensureSession(): LedgerSession {
  const userId = storedUserId()
  if (!userId) {
    if (current) resetRepositorySession()
    throw new Failure('请登录后再使用离线账本')
  }
  if (!current || !isLoginOf(current)) {
    endSession()
    current = createSession(userId)
  }
  if (!current.hydrated && !current.reading) startReading(current)
  return current
}

export const isRepositoryHydrated = () => Boolean(current?.hydrated && isLoginOf(current))

/** Waits until the signed-in user's ledger is in memory and every write queued so far has ended. */
export async function ensureRepositoryReady() {
  if (storedUserId()) await enqueue(ensureSession(), () => {})
  else if (current) resetRepositorySession()
}

/** Ends the session. What still waits in its queue fails. */
export function resetRepositorySession() {
  generation++
  endSession()
}

/**
 * The one road for changes of what the memory holds: one after another, and each is in the memory when the next begins.
 * `tell` hears which rows and events it touched, unless there was nothing new.
 */
export async function runInSessionQueue<T>(
  operation: Operation<T>,
  tell: (touched: Touched, result: T) => void = () => {},
): Promise<T> {
  return enqueue(ensureSession(), async (session) => {
    const result = await operation(session.repo, session)
    const touched = session.repo.takeTouched()
    if (!isCurrent(session) && session.userId === storedUserId()) {
      // The same person has signed in again meanwhile: the change stands, and their new session takes it in.
      await refreshSession(touched).catch(() => {})
      tell(touched, result)
      return result
    }
    assertSessionCurrent(session)
    let isNews = true
    try {
      isNews = await readAgain(session, touched)
    } catch {
      assertSessionCurrent(session)
      // The change is on the disk: a caller who heard of a failure would make it a second time.
      session.hydrated = false
    }
    if (isNews) tell(touched, result)
    return result
  })
}

/** Takes in what another page has written. */
export async function refreshSession(touched: Touched) {
  await enqueue(ensureSession(), (session) => readAgain(session, touched))
}

/**
 * Uses the store beside the memory, after every change queued so far and without holding up later ones: for reading, and
 * for what no screen shows yet, like the pages of a download.
 */
export async function withSessionStore<T>(use: (store: LocalStore) => Promise<T> | T): Promise<T> {
  const session = ensureSession()
  await session.queue
  assertSessionCurrent(session)
  const result = await use(session.repo)
  assertSessionCurrent(session)
  return result
}

/** Lets go of the database. The next operation opens it anew. */
export const closeStore = () => void current?.repo.close()

export function assertSessionCurrent(session: LedgerSession) {
  if (!isCurrent(session)) throw new Failure('账号已切换，已取消旧账号操作')
}

function endSession() {
  const ended = current
  current = undefined
  noteChange()
  ended?.queue.then(() => ended.repo.close()).catch(() => {})
}

function noteChange() {
  revision++
  tellChange()
}

const storedToken = () => appStorage.getItem('cq_token') ?? ''

const isLoginOf = ({ userId, token }: LedgerSession) => userId === storedUserId() && token === storedToken()

const isCurrent = (session: LedgerSession) => session === current && isLoginOf(session)

const createSession = (userId: string): LedgerSession => ({
  ...emptyMemory(),
  userId,
  token: storedToken(),
  repo: new LocalStore(userId),
  hydrated: false,
  reading: false,
  queue: Promise.resolve(),
})

/** Every step finds the ledger in memory, whatever became of the readings before it. */
function enqueue<T>(session: LedgerSession, step: (session: LedgerSession) => Promise<T> | T): Promise<T> {
  const outcome = session.queue.then(async () => {
    assertSessionCurrent(session)
    if (!session.hydrated) await readEverything(session)
    return step(session)
  })
  session.queue = outcome.catch(() => {})
  return outcome
}

function startReading(session: LedgerSession) {
  session.reading = true
  // A failure is told to whoever waits for the ledger: the next step reads it anew.
  void Promise.allSettled([enqueue(session, () => {})]).then(() => (session.reading = false))
}

async function readEverything(session: LedgerSession) {
  const check = () => assertSessionCurrent(session)
  const memory = await readMemory(session.repo, check)
  // Whoever waited for a large ledger has much to do with it: the page may draw first.
  await nextTurn()
  check()
  Object.assign(session, memory, { hydrated: true })
  noteChange()
}

/** Tells whether there was anything new. */
async function readAgain(session: LedgerSession, touched: Touched): Promise<boolean> {
  if (!touched.row_keys) {
    await readEverything(session)
    return true
  }
  const isNews = await refreshMemory(session, session.repo, touched, () => assertSessionCurrent(session))
  if (isNews) noteChange()
  return isNews
}
