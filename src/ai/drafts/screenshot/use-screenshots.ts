import { computed, onScopeDispose, reactive, toRefs } from 'vue'
import {
  commitImportBatch,
  createScreenshotImportJob,
  fetchImportBatch,
  uploadAttachments,
} from '@/link/assistant/pictures'
import { sendWaiting } from '@/link/sync/send-first'
import type { ImportBatch, ImportCandidate } from '@/protocol/picture-drafts'
import { makeReadable } from '@/record/receipts/prepare-receipts'
import { outlast } from '@/ui/outlast'
import { pollAiJob } from '../poll-ai-job'
import { MOST_PICTURES, resolveDraftingBook, type Drafting } from '../use-drafting'

export type Candidate = ImportCandidate & { included: boolean }

interface ScreenshotWork {
  screenshots: File[]
  batch: ImportBatch | undefined
  candidates: Candidate[]
}

const nothingChosen = (): ScreenshotWork => ({ screenshots: [], batch: undefined, candidates: [] })

/** Screenshots of payments on their way into the book. */
export function useScreenshots(review: Drafting) {
  const work = outlast('screenshots', () => reactive(nothingChosen()))
  const ticked = computed(() => work.candidates.filter(({ included }) => included))

  // It goes with the page, unless it is being booked: it may be refused.
  onScopeDispose(() => review.isChanging() || forget())

  if (review.pictures.length) {
    chooseScreenshots(review.pictures)
    void startScreenshotImport()
  }

  function forget() {
    Object.assign(work, nothingChosen())
  }

  function chooseScreenshots(files: File[]) {
    resetScreenshotWork()
    work.screenshots = files.slice(0, MOST_PICTURES)
  }

  function resetScreenshotWork() {
    review.stop()
    forget()
  }

  function startScreenshotImport() {
    return review.read('截图批量识别失败', async (current) => {
      const book = await current(resolveDraftingBook())
      const readable = await current(makeReadable(work.screenshots))
      const uploaded = await current(uploadAttachments(readable, book.id))
      const ids = uploaded.map(({ attachment_id }) => attachment_id)
      const { job_id, batch_id } = await current(createScreenshotImportJob(book.id, ids))
      const { error_code: missing } = await pollAiJob(job_id, current, {
        mostReads: 60,
        failed: '批量识别未完成',
        tooLong: '识别还在进行。稍后再点「开始批量解析账单」，会接着查看结果。',
      })
      // A payment may have been typed a moment ago.
      await current(sendWaiting())
      work.batch = await current(fetchImportBatch(batch_id))
      work.candidates = work.batch.candidates.map((candidate) => ({
        ...candidate,
        included: !['DUPLICATE_CONFIRMED', 'REJECTED'].includes(candidate.state),
      }))
      if (missing) review.say(missing)
    })
  }

  const commitScreenshotBatch = () =>
    review.book('批量入账失败', async () => {
      const { id, version = 1 } = work.batch!
      const booked = await commitImportBatch(id, {
        version,
        items: ticked.value.map((candidate) => ({ candidate_id: candidate.id, included: true })),
        default_account_id: review.bookableAccounts.value[0]?.id,
      })
      if (work.batch?.id === id) forget()
      return booked
    })

  return {
    ...toRefs(work),
    ticked,
    chooseScreenshots,
    resetScreenshotWork,
    startScreenshotImport,
    commitScreenshotBatch,
  }
}
