/*
 * Takes photos of a receipt through upload, recognition and correction to a booked record.
 * Choosing photos clears earlier work; recognition uploads them, polls the job and fills `draft`
 * and `choices`, from which the commit is later built. Recognition and commit go through
 * `review.run`, so they exclude each other and a reset can drop them. The previews hold object
 * URLs at first and server addresses after the upload, and `show` releases what it replaces.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import {
  commitReceiptDraft,
  createReceiptJob,
  fetchReceiptDraft,
  updateReceiptDraft,
  uploadAttachments,
} from '@/link/assistant/pictures'
import { addressOf } from '@/link/requests/ask'
import type { ReceiptCommit, ReceiptDraft, ReceiptItem, ReceiptItemChange } from '@/protocol/picture-drafts'
import { makeReadable } from '@/record/receipts/prepare-receipts'
import { pollAiJob } from '../poll-ai-job'
import { MOST_PICTURES, resolveReviewBook, type Review } from '../use-review'
import { guessReceiptCategory } from './guess-category'

/**
 * A function, so that `reactive` wraps an object of its own and a reset gets untouched defaults.
 */
const nothingChosen = () => ({
  mode: 'SUMMARY' as ReceiptCommit['mode'],
  accountId: '',
  categoryId: '',
  tag: '',
})

/** Photos of a receipt on their way into the book. */
export function useReceipt(review: Review) {
  const photos = shallowRef<File[]>([])
  const previews = shallowRef<string[]>([])
  const draft = ref<ReceiptDraft>()
  const choices = reactive(nothingChosen())
  const expenses = computed(() => review.categories.value.filter(({ type }) => type === 'EXPENSE'))

  // Object URLs hold their files in memory until revoked, so leaving has to release them too.
  onScopeDispose(() => show([]))
  if (review.pictures.length) {
    choosePhotos(review.pictures)
    void startReceiptRecognition()
  }

  function show(addresses: string[]) {
    // Only addresses made by `createObjectURL` can be revoked; those of uploaded attachments are
    // skipped. This must happen before the old list is overwritten.
    for (const address of previews.value) if (address.startsWith('blob:')) URL.revokeObjectURL(address)
    previews.value = addresses
  }

  function choosePhotos(files: File[]) {
    resetReceiptWork()
    // Twelve files leave the first ten, and only those get a preview.
    photos.value = files.slice(0, MOST_PICTURES)
    show(photos.value.map((file) => URL.createObjectURL(file)))
  }

  function resetReceiptWork() {
    review.stop()
    photos.value = []
    show([])
    draft.value = undefined
    Object.assign(choices, nothingChosen())
  }

  function startReceiptRecognition() {
    return review.run(async (current) => {
      const book = await current(resolveReviewBook())
      const readable = await current(makeReadable(photos.value))
      const uploaded = await current(uploadAttachments(readable, book.id))
      const ids = uploaded.map(({ attachment_id }) => attachment_id)
      // The pictures are on the server now, so the local copies behind the previews can go.
      show(ids.map((id) => addressOf('GET /api/v1/attachments/:id/content', { id })))
      const { job_id, receipt_id } = await current(createReceiptJob(book.id, ids))
      await pollAiJob(job_id, current, {
        mostReads: 60,
        failed: '识别任务未完成',
        tooLong: '识别还在进行。稍后再点「开始识别小票」，会接着查看结果。',
      })
      draft.value = await current(fetchReceiptDraft(receipt_id))
      guess(draft.value)
    }, '小票识别失败')
  }

  function guess(receipt: ReceiptDraft) {
    const { category, tag } = guessReceiptCategory(receipt, expenses.value)
    // An account chosen earlier is kept, while the category follows the new guess even when that
    // is empty. A tag is replaced only if one was guessed.
    choices.accountId ||= review.bookableAccounts.value[0]?.id ?? ''
    choices.categoryId = category?.id ?? ''
    if (tag) choices.tag = tag
  }

  const commitReceiptReview = () =>
    review.run(async (current) => {
      // One promise is awaited twice. The plain await reports the booking even if the task was
      // dropped; the one through `current` lets only a task still waited for close the page. If
      // booking fails, neither happens.
      const booking = bookReceipt(draft.value!)
      // Also for those who have turned to something else meanwhile.
      review.saved(await booking)
      await current(booking)
      review.close()
    }, '提交小票失败')

  async function bookReceipt(receipt: ReceiptDraft) {
    const { receipt_id, version, merchant_name, amounts } = receipt
    // Worked out once, so the update and the commit carry the same items even if a choice changes
    // between the two requests.
    const items = receipt.items.map(changeOf)
    const saved = await updateReceiptDraft(receipt_id, {
      version,
      merchant_name: merchant_name || undefined,
      paid_total: amounts.paid_total || undefined,
      item_updates: items,
    })
    // Another receipt may have been opened during the update, and its draft must not be
    // overwritten.
    if (draft.value?.receipt_id === receipt_id) draft.value = saved
    return commitReceiptDraft(receipt_id, {
      version: saved.version,
      mode: choices.mode,
      account_id: choices.accountId || review.bookableAccounts.value[0]?.id,
      category_id: choices.categoryId || undefined,
      tag: choices.tag.trim() || undefined,
      items,
      confirmed_paid_total: saved.amounts.paid_total || undefined,
    })
  }

  // One category chosen for the receipt outranks those of its items: with 'food' chosen, an item
  // under 'toys' goes to 'food'. With none chosen it keeps 'toys'. Empty strings become undefined.
  const changeOf = ({ receipt_item_id, raw_name, final_amount, category_id, included }: ReceiptItem) =>
    ({
      receipt_item_id,
      raw_name,
      final_amount: final_amount || undefined,
      category_id: choices.categoryId || category_id || undefined,
      included,
    }) satisfies ReceiptItemChange

  return {
    photos,
    previews,
    draft,
    choices,
    expenses,
    choosePhotos,
    startReceiptRecognition,
    commitReceiptReview,
    resetReceiptWork,
  }
}
