import { Failure } from '@/ledger/failure'
import { nextTurn } from '@/ledger/slices'
import { appStorage, storedUserId } from '@/platform/app-storage'
import { tellChange } from './live'
import { emptyMemory, readMemory, refreshMemory, type LedgerMemory } from './session-memory'
import type { RowKey } from './store/snapshot'
import { LocalStore } from './store/store'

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

/**
 * What to read again after an operation: the rows and events that it names (it may fill the lists while it runs),
 * everything when it names no rows, or nothing. Without `syncIds` it may have touched any event.
 */
export interface Refresh {
  rowKeys?: RowKey[] | 'none'
  syncIds?: string[]
  /** Called when nothing had changed. */
  onUnchanged?: () => void
}

type Operation<T> = (store: LocalStore, session: LedgerSession) => Promise<T> | T

let current: LedgerSession | undefined
let generation = 0
let revision = 0

/** Rises with every change of the ledger in memory: what was built from it before is out of date. */
export const getRepositoryRevision = () => revision

/** Rises whenever a session ends. */
export const getSessionGeneration = () => generation

/** The session of the signed-in user. Its memory may still be empty: see `ensureRepositoryReady`. */
export function ensureSession(): LedgerSession {
  const userId = storedUserId()
  if (!userId) {
    if (current) resetRepositorySession()
    throw new Failure('请登录后再使用离线账本')
  }
  if (!current || !isLoginOf(current)) {
    resetRepositorySession()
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
  const ended = current
  current = undefined
  generation++
  noteChange()
  ended?.queue.then(() => ended.repo.close()).catch(() => {})
}

/** The one road for writes: one after another, each followed by the refresh of what it touched. */
export async function runInSessionQueue<T>(operation: Operation<T>, refresh: Refresh = {}): Promise<T> {
  return enqueue(ensureSession(), async (session) => {
    const result = await operation(session.repo, session)
    assertSessionCurrent(session)
    try {
      await readAgain(session, refresh)
    } catch {
      assertSessionCurrent(session)
      // The change is on the disk: a caller who heard of a failure would make it a second time.
      session.hydrated = false
    }
    return result
  })
}

/** Takes in what another page has written. */
export async function refreshSession(refresh: Refresh) {
  return enqueue(ensureSession(), (session) => readAgain(session, refresh))
}

/** Reads from the store, after every write queued so far and without holding up later ones. */
export async function withSessionStore<T>(read: (store: LocalStore) => Promise<T> | T): Promise<T> {
  const session = ensureSession()
  await session.queue
  assertSessionCurrent(session)
  const result = await read(session.repo)
  assertSessionCurrent(session)
  return result
}

export function assertSessionCurrent(session: LedgerSession) {
  if (session !== current || !isLoginOf(session)) throw new Failure('账号已切换，已取消旧账号操作')
}

function noteChange() {
  revision++
  tellChange()
}

const storedToken = () => appStorage.getItem('cq_token') ?? ''

const isLoginOf = ({ userId, token }: LedgerSession) => userId === storedUserId() && token === storedToken()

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

async function readAgain(session: LedgerSession, { rowKeys, syncIds, onUnchanged }: Refresh) {
  if (rowKeys === 'none') return
  if (!rowKeys) return readEverything(session)
  const check = () => assertSessionCurrent(session)
  if (await refreshMemory(session, session.repo, rowKeys, syncIds, check)) noteChange()
  else onUnchanged?.()
}
