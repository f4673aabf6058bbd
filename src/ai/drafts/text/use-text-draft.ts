import { reactive } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { Failure } from '@/base/failure'
import {
  cancelAiJob,
  commitTextDraft,
  createTextDraft,
  fetchTextDraft,
  retryAiJob,
  updateTextDraft,
} from '@/link/assistant/drafts'
import type {
  AiJobState,
  AiTextDraft,
  TextDraftChange,
  TextDraftItem,
  TextDraftRequest,
} from '@/protocol/ai-drafts'
import { outlast } from '@/ui/outlast'
import type { Current } from '@/ui/use-deed'
import { pollAiJob } from '../poll-ai-job'
import { resolveDraftingBook, type Drafting } from '../use-drafting'
import { takeSentence } from '../../hand-over'

interface TextWork {
  sentence: string
  executionMode: NonNullable<TextDraftRequest['execution_mode']>
  /** What was asked last, and the key by which the server knows it again. The chat may have drafted it already. */
  request?: { question: string; key: string; answerId?: string }
  /** What has come of it. As long as a job is at work there is no result. */
  draft?: AiTextDraft
}

const beginWork = () => reactive<TextWork>({ sentence: '', executionMode: 'auto' })

const IN_VAIN: AiJobState[] = ['FAILED', 'CANCELLED', 'SUPERSEDED']

/** A sentence on its way into the book. */
export function useTextDraft(review: Drafting) {
  const work = outlast('text draft', beginWork)

  const handed = takeSentence()
  if (handed.sentence) {
    work.sentence = handed.sentence
    const isAsked = work.request?.question === question() && work.request.answerId === handed.answerId
    if (!work.draft || !isAsked) {
      forget()
      beginRequest(handed.answerId)
      void requestTextDraft()
    }
  }

  /** It has the day in it, since `昨天` is another day tomorrow. */
  function question() {
    return JSON.stringify([work.sentence.trim(), work.executionMode, formatLocalDate()])
  }

  function beginRequest(answerId?: string) {
    return (work.request = { question: question(), key: crypto.randomUUID(), answerId })
  }

  /** Pressed twice, it is one request. What has come to nothing is asked anew. */
  function currentRequest() {
    const isLost = work.draft && !work.draft.result && IN_VAIN.includes(work.draft.state)
    return !work.request || isLost || work.request.question !== question() ? beginRequest() : work.request
  }

  function requestTextDraft() {
    return review.read('文本解析失败', async (current) => {
      const { key, answerId } = currentRequest()
      const { executionMode } = work
      const sentence = work.sentence.trim()
      work.draft = undefined
      const book = await current(resolveDraftingBook())
      const draft = await current(createTextDraft(book.id, sentence, executionMode, key, answerId))
      work.draft = draft
      if (!draft.result) await followJob(current)
      else if (!draft.result.items.length) throw new Failure('没有识别到明确的金额，请补充描述后重试')
    })
  }

  async function followJob(current: Current) {
    const { draft_group_id, job_id } = work.draft!
    await pollAiJob(job_id!, current, {
      mostReads: 120,
      onState: (state) => (work.draft!.state = state),
      failed: '文本任务未完成，请重试',
      tooLong: '等待已暂停，任务仍保留。可稍后继续查看任务。',
    })
    work.draft = await current(fetchTextDraft(draft_group_id))
    if (!work.draft.result?.items.length) throw new Failure('任务没有生成明确候选，请修改描述后重试')
  }

  const resumeTextJob = () => review.read('任务读取失败', followJob)

  const retryTextJob = () =>
    review.read('重试失败', async (current) => {
      Object.assign(work.draft!, await current(retryAiJob(work.draft!.job_id!)))
      await followJob(current)
    })

  function cancelTextJob() {
    review.stop()
    return review.change('取消失败，请继续查看任务状态', async () => {
      const { state } = await cancelAiJob(work.draft!.job_id!)
      work.draft!.state = state
      review.say(state === 'CANCELLED' ? '任务已取消，草稿未写入账本。' : '任务已结束，请继续查看处理结果。')
    })
  }

  const commitTextReview = () =>
    review.book('提交文本草稿失败', async () => {
      const draft = work.draft!
      const booked = await bookDraft(draft, review.bookableAccounts.value[0]?.id)
      // Whoever has turned to something else meanwhile goes on with that.
      if (work.draft?.draft_group_id === draft.draft_group_id) forget()
      return booked
    })

  function forget() {
    work.draft = work.request = undefined
  }

  return {
    work,
    requestTextDraft,
    stopTextWait: review.stop,
    resumeTextJob,
    retryTextJob,
    cancelTextJob,
    commitTextReview,
  }
}

async function bookDraft(draft: AiTextDraft, defaultAccountId?: string) {
  const { draft_group_id: id } = draft
  const items = draft.result!.items.map(changeOf)
  const { version, result } = await updateTextDraft(id, draft.version, items)
  Object.assign(draft, { version, result })
  return commitTextDraft(id, version, items, defaultAccountId)
}

/** What the person may have changed. An amount that is half typed stands in nobody's way while its line is left out. */
function changeOf(item: TextDraftItem): TextDraftChange {
  const { candidate_id, type, occurred_at_local, category_id, account_id, notes, included } = item
  const amount = included ? item.amount : undefined
  return { candidate_id, type, amount, occurred_at_local, category_id, account_id, notes, included }
}
