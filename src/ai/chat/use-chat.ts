import { computed, onScopeDispose, reactive, ref, toRef } from 'vue'
import { Failure } from '@/base/failure'
import { ensureAssistantSettingsSynced } from '@/link/assistant/ai-assistant-settings'
import { fetchAiQuota } from '@/link/assistant/assistant'
import {
  clearChatSession,
  commitChatCard,
  fetchChatMessages,
  fetchChatSessions,
  streamAiChat,
} from '@/link/assistant/chat'
import { syncNow } from '@/link/sync/sync-engine'
import type { AiChatMessage } from '@/protocol/assistant'
import { getActiveBookId } from '@/storage/active-book'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useAnswer } from '@/ui/use-answer'
import { useDeed, type Current } from '@/ui/use-deed'
import { findWritten } from './written'

/** What one person and the assistant say about one book. Whoever shows it begins anew for another one. */
export function useChat() {
  const answer = useDeed({ icon: '⚠️' })
  const card = useDeed({ icon: '⚠️' })

  const written = findWritten()
  const input = toRef(written, 'input')
  const messages = ref<AiChatMessage[]>([])
  /** The answer as far as it is written. */
  const preview = ref('')
  const balance = ref<number>()

  let sessionId = ''
  let hasLeft = false

  const isBegun = () => messages.value.length > 0 || answer.busy.value

  useAnswer(async () => {
    balance.value = (await fetchAiQuota())?.balance_points ?? balance.value
  })
  const history = useAnswer(() => (sessionId ? refreshCards() : readHistory()))

  async function readHistory() {
    const found = await findSession()
    if (!found || isBegun()) return
    const said = await fetchChatMessages(found)
    if (isBegun()) return
    sessionId = found
    messages.value = said
    forgetArrived(said)
    // Whoever left before the answer came finds it now.
    const last = said.at(-1)
    if (last?.role !== 'user') return
    written.unanswered = { message_id: last.id, content: last.content, session_id: found }
    void send(last.content)
  }

  /** The review books some cards, and other devices may have booked any. */
  async function refreshCards() {
    if (!messages.value.some(waitsForBooking)) return
    const booked = (await fetchChatMessages(sessionId)).filter(isBooked)
    messages.value = messages.value.map((shown) => booked.find(({ id }) => id === shown.id) ?? shown)
  }

  /** A message may have arrived although no answer came back. Then it no longer waits to be sent. */
  function forgetArrived(said: AiChatMessage[]) {
    const sent = written.unanswered
    if (!said.some(({ id }) => id === sent?.message_id)) return
    if (`${input.value}\n`.startsWith(`${sent!.content}\n`)) {
      input.value = input.value.slice(sent!.content.length + 1)
    }
    written.unanswered = undefined
  }

  /** Whoever leaves before the answer comes may learn later that the message never arrived. */
  onScopeDispose(() => {
    if (answer.busy.value) input.value = joinLines(written.unanswered!.content, input.value)
    answer.giveUp()
    hasLeft = true
  })

  /** Puts a text under what is typed already. */
  const addToInput = (text: string) => (input.value = joinLines(input.value.trim(), text))

  function sendChatMessage() {
    const content = input.value.trim()
    if (!content || answer.busy.value) return
    input.value = ''
    void send(content)
  }

  /** Says what was tapped, and leaves alone what is being typed. */
  function sendQuickReply(text: string) {
    if (!answer.busy.value) void send(text)
    // Two quick taps are one.
    else if (text !== written.unanswered?.content) addToInput(text)
  }

  async function send(content: string) {
    const former = written.unanswered
    const isRepeat = former?.content === content && former.session_id === sessionId
    const request = isRepeat ? former : { session_id: sessionId, message_id: crypto.randomUUID(), content }
    written.unanswered = request
    if (!messages.value.some(({ id }) => id === request.message_id)) {
      const created_at = new Date().toISOString()
      messages.value.push({ id: request.message_id, role: 'user', content, created_at })
    }
    const say = async (current: Current) => {
      await current(ensureAssistantSettingsSynced())
      const reply = await current(streamAiChat(request, (text) => (preview.value = text)))
      written.unanswered = undefined
      sessionId = reply.session_id || sessionId
      if (balance.value !== undefined) balance.value = reply.balance_points ?? balance.value
      messages.value.push(reply)
    }
    const isAnswered = await answer.attempt('发送失败', say, '发送失败，请稍后重试')
    preview.value = ''
    if (!isAnswered && !hasLeft) input.value = joinLines(content, input.value)
  }

  async function commitDraftCard(message: AiChatMessage) {
    if (isBooked(message)) return
    const isDone = await card.attempt(
      '入账失败',
      async () => {
        const { transaction_id } = await commitChatCard(message.id)
        Object.assign(message, { card_status: 'COMMITTED', committed_transaction_id: transaction_id })
      },
      '入账失败，请重试',
      message.id,
    )
    if (!isDone) return
    showToast('交易已成功记入账本！')
    // The record is on the server so far.
    void syncNow()
  }

  async function clearChatHistory() {
    if (answer.busy.value) return
    const question = '确定要清空当前的 AI 对话记录吗？清空后将从云端彻底物理删除。'
    if (!(await showAppConfirm(question, '清空会话', '🗑️'))) return
    let id: string | undefined
    const isDone = await card.attempt(
      '清空失败',
      async () => {
        // Before the first answer the conversation has no name here.
        id = sessionId || (await findSession())
        if (id && !(await clearChatSession(id))) throw new Failure('清空失败，请联网后重试')
      },
      '清空失败，请重试',
    )
    if (!isDone) return
    messages.value = []
    written.unanswered = undefined
    if (id) showToast('对话记录已彻底清空')
  }

  return reactive({
    messages,
    input,
    preview,
    balance,
    isCommitting: ({ id }: AiChatMessage) => card.isBusyWith(id),
    sending: answer.busy,
    historyFailure: computed(() => (messages.value.length ? '' : history.failure.value)),
    isReplaced: ({ id }: AiChatMessage) => messages.value.some(({ replaces }) => replaces === id),
    addToInput,
    sendChatMessage,
    sendQuickReply,
    commitDraftCard,
    clearChatHistory,
  })
}

export type Chat = ReturnType<typeof useChat>

const isBooked = ({ card_status }: AiChatMessage) => card_status === 'COMMITTED'

const waitsForBooking = (message: AiChatMessage) =>
  Boolean(message.card_type?.startsWith('TRANSACTION_DRAFT')) && !isBooked(message)

const joinLines = (...texts: string[]) => texts.filter(Boolean).join('\n')

const findSession = async () =>
  (await fetchChatSessions()).find(({ book_id }) => book_id === getActiveBookId())?.id
