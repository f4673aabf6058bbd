/*
 * Turns screenshots of payments into a list of candidates and books the ticked ones. Recognition
 * uploads the pictures, polls the job and fetches the batch; the commit then needs that batch for
 * its id and version. Both run as tasks of the shared review, one at a time. Choosing or resetting
 * drops the task at work and empties the list.
 */
import { computed, ref, shallowRef } from 'vue'
import {
  commitImportBatch,
  createScreenshotImportJob,
  fetchImportBatch,
  uploadAttachments,
} from '@/link/assistant/pictures'
import { sendWaiting } from '@/link/sync/send-first'
import type { ImportBatch, ImportCandidate } from '@/protocol/picture-drafts'
import { makeReadable } from '@/record/receipts/prepare-receipts'
import { pollAiJob } from '../poll-ai-job'
import { MOST_PICTURES, resolveReviewBook, type Review } from '../use-review'

/**
 * The tick exists only here until the commit sends it.
 */
export type Candidate = ImportCandidate & { included: boolean }

/** Screenshots of payments on their way into the book. */
export function useScreenshots(review: Review) {
  const screenshots = shallowRef<File[]>([])
  const batch = shallowRef<ImportBatch>()
  // A deep ref, unlike its neighbours: ticking a single candidate has to update `ticked`.
  const candidates = ref<Candidate[]>([])
  const ticked = computed(() => candidates.value.filter(({ included }) => included))

  if (review.pictures.length) {
    chooseScreenshots(review.pictures)
    void startScreenshotImport()
  }

  function chooseScreenshots(files: File[]) {
    // Goes first, since it empties `screenshots` as well.
    resetScreenshotWork()
    screenshots.value = files.slice(0, MOST_PICTURES)
  }

  function resetScreenshotWork() {
    review.stop()
    screenshots.value = []
    batch.value = undefined
    candidates.value = []
  }

  function startScreenshotImport() {
    return review.run(async (current) => {
      const book = await current(resolveReviewBook())
      const readable = await current(makeReadable(screenshots.value))
      const uploaded = await current(uploadAttachments(readable, book.id))
      const ids = uploaded.map(({ attachment_id }) => attachment_id)
      const { job_id, batch_id } = await current(createScreenshotImportJob(book.id, ids))
      await pollAiJob(job_id, current, {
        mostReads: 60,
        failed: '批量识别未完成',
        tooLong: '识别还在进行。稍后再点「开始批量解析账单」，会接着查看结果。',
      })
      // A payment may have been typed a moment ago.
      await current(sendWaiting())
      batch.value = await current(fetchImportBatch(batch_id))
      // Copies each candidate with a starting tick: 'NEW' begins ticked, 'REJECTED' and
      // 'DUPLICATE_CONFIRMED' do not.
      candidates.value = batch.value.candidates.map((candidate) => ({
        ...candidate,
        included: !['DUPLICATE_CONFIRMED', 'REJECTED'].includes(candidate.state),
      }))
    }, '截图批量识别失败')
  }

  const commitScreenshotBatch = () =>
    review.run(async (current) => {
      // Needs a fetched batch. One that carries no version is committed as version 1.
      const { id, version = 1 } = batch.value!
      const booking = commitImportBatch(id, {
        version,
        items: ticked.value.map((candidate) => ({ candidate_id: candidate.id, included: true })),
        default_account_id: review.bookableAccounts.value[0]?.id,
      })
      // Also for those who have turned to something else meanwhile.
      review.saved(await booking)
      await current(booking)
      review.close()
    }, '批量入账失败')

  return {
    screenshots,
    batch,
    candidates,
    ticked,
    chooseScreenshots,
    resetScreenshotWork,
    startScreenshotImport,
    commitScreenshotBatch,
  }
}
