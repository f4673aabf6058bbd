import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { codeOf, Failure } from '@/base/failure'
import { CONFLICT, NO_ANSWER } from '@/link/requests/api-errors'
import { useSyncStatus } from '@/link/sync/sync-status'
import { getActiveBookId } from '@/storage/active-book'
import { captureIdentity, captureOwner } from '@/storage/identity'
import { live } from '@/storage/live'
import { outlast } from '@/ui/outlast'
import { useDeed } from '@/ui/use-deed'
import { digitsOf } from './fingerprint-text'
import { isOpen, type HeldState } from './held-state'
import { EncryptedDraftSession, type ReadDraft } from './session'
import { readForm } from './shared-expense'

const NOTHING_TYPED = { amount: '', participants: '', notes: '' }

/** The drafts that the members of the open book share behind the server's back. `close` is for when the book changes. */
export function useEncryptedDrafts(close: () => void) {
  const { isOnline } = useSyncStatus()
  const state = shallowRef<HeldState>()
  const drafts = shallowRef<ReadDraft[]>()
  const fingerprint = ref('')
  const typed = outlast('encrypted draft', () => reactive({ ...NOTHING_TYPED }))
  const isWriting = ref(false)
  /** What the owner has typed of other devices. */
  const fingerprints = reactive<Record<string, string>>({})

  // Away from home the server may be silent for half a minute. Nobody waits for it to write a draft.
  const talk = useDeed({ inPlace: true })
  const pen = useDeed({ inPlace: true })

  let session: EncryptedDraftSession
  let latest: Promise<unknown> = Promise.resolve()
  let writing: Promise<unknown> = latest

  /** Does one thing after the other, and shows what has become of it. */
  function afterwards(failed: string, work: () => Promise<unknown>) {
    const own = session
    const done = () => work().finally(look)
    latest = latest.then(() => own.disposed || talk.attempt(failed, done, failed, failed))
  }

  async function look() {
    if (!session.deviceId) return
    drafts.value = await session.readDrafts()
    state.value = session.state
  }

  /** Opens what this device holds, which needs no network, and then talks to the server if there is one. */
  function begin() {
    talk.giveUp(OPENING)
    session?.dispose()
    session = new EncryptedDraftSession(getActiveBookId())
    latest = Promise.resolve()
    afterwards(OPENING, async () => {
      await open()
      if (isOnline.value) await exchange().catch(allow(NO_ANSWER))
    })
  }

  /** The session ends after the last deed, not with the screen: a lost phone is revoked also when nobody looks. */
  async function leave() {
    talk.giveUp(OPENING)
    await writing
    await latest
    session.dispose()
  }

  async function open() {
    await session.open()
    fingerprint.value = await session.fingerprint()
    await look()
  }

  /** Sends what waits, and fetches what the others have written, also if one of the own drafts is refused. */
  async function exchange() {
    if (!session.deviceId) await open()
    const sending = session.flushDrafts()
    await sending.catch(allow(CONFLICT))
    if (isOpen(session.state)) await session.pullDrafts()
    await sending
  }

  const refresh = () => afterwards(UNFINISHED, exchange)

  /** Gives a new key to the devices whose whole fingerprints were typed. */
  const rotate = () =>
    afterwards('密钥轮换未完成，请重试', async () => {
      const listed = new Map(state.value?.devices.map((device) => [device.device_id, device.fingerprint]))
      const entered = Object.entries(fingerprints).map(([id, text]) => [id, digitsOf(text)] as const)
      // Whoever has left the book meanwhile stands there no more.
      const verified = entered.filter(([id, digits]) => digits && listed.has(id))
      if (verified.some(([id, digits]) => digits !== listed.get(id))) {
        throw new Failure('设备指纹不匹配，请通过当面或可信渠道核验完整指纹')
      }
      await session.rotate(Object.fromEntries(verified))
      for (const id of Object.keys(fingerprints)) delete fingerprints[id]
      await session.pullDrafts()
    })

  const revoke = (deviceId: string) => afterwards('撤销未完成，请重试', () => session.revoke(deviceId))

  const save = () =>
    write(async () => {
      await session.saveDraft(readForm(typed))
      Object.assign(typed, NOTHING_TYPED)
      await look()
      isWriting.value = false
    })

  // What was wrong in a form goes with it.
  watch(isWriting, () => pen.busy.value || pen.giveUp())

  const renew = (mutationId: string) => write(() => session.renewDraft(mutationId).finally(look))

  function write(work: () => Promise<unknown>) {
    writing = pen.attempt(UNFINISHED, work).then((isWritten) => isWritten && exchangeQuietly())
  }

  /** What is kept here is safe: without an answer it waits. */
  function exchangeQuietly() {
    if (isOnline.value) afterwards(UNFINISHED, () => exchange().catch(allow(NO_ANSWER)))
  }

  watch(live(captureOwner), close)
  // A new login of the same person goes on where the old one ended.
  watch(live(captureIdentity), begin, { immediate: true })
  watch(isOnline, exchangeQuietly)
  onScopeDispose(leave)

  return {
    isOnline,
    state,
    drafts,
    fingerprint,
    deviceId: () => session.deviceId,
    typed,
    isWriting,
    fingerprints,
    isTalking: talk.busy,
    isSaving: pen.busy,
    talkFailure: talk.failure,
    penFailure: pen.failure,
    canWrite: computed(() => isOpen(state.value)),
    refresh,
    rotate,
    revoke,
    save,
    renew,
  }
}

/** Whoever has left hears nothing of it. */
const OPENING = '无法打开加密协作'
const UNFINISHED = '处理未完成，请重试'

const allow = (code: string) => (error: unknown) => {
  if (codeOf(error) !== code) throw error
}
