import { computed, onScopeDispose, reactive, toRefs } from 'vue'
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
import { outlast } from '@/ui/outlast'
import { pollAiJob } from '../poll-ai-job'
import { MOST_PICTURES, resolveDraftingBook, type Drafting } from '../use-drafting'
import { guessReceiptCategory } from './guess-category'

const nothingChosen = () => ({
  mode: 'SUMMARY' as ReceiptCommit['mode'],
  accountId: '',
  categoryId: '',
  tag: '',
})

interface ReceiptWork {
  photos: File[]
  previews: string[]
  draft: ReceiptDraft | undefined
  choices: ReturnType<typeof nothingChosen>
}

const nothingRead = (): ReceiptWork => ({
  photos: [],
  previews: [],
  draft: undefined,
  choices: nothingChosen(),
})

/** Photos of a receipt on their way into the book. */
export function useReceipt(review: Drafting) {
  const work = outlast('receipt', () => reactive(nothingRead()))
  const expenses = computed(() => review.categories.value.filter(({ type }) => type === 'EXPENSE'))

  // It goes with the page, unless it is being booked: it may be refused.
  onScopeDispose(() => review.isChanging() || forget())

  if (review.pictures.length) {
    choosePhotos(review.pictures)
    void startReceiptRecognition()
  }

  function show(addresses: string[]) {
    for (const address of work.previews) if (address.startsWith('blob:')) URL.revokeObjectURL(address)
    work.previews = addresses
  }

  function forget() {
    show([])
    Object.assign(work, nothingRead())
  }

  function choosePhotos(files: File[]) {
    resetReceiptWork()
    work.photos = files.slice(0, MOST_PICTURES)
    show(work.photos.map((file) => URL.createObjectURL(file)))
  }

  function resetReceiptWork() {
    review.stop()
    forget()
  }

  function startReceiptRecognition() {
    return review.read('小票识别失败', async (current) => {
      const book = await current(resolveDraftingBook())
      const readable = await current(makeReadable(work.photos))
      const uploaded = await current(uploadAttachments(readable, book.id))
      const ids = uploaded.map(({ attachment_id }) => attachment_id)
      show(ids.map((id) => addressOf('GET /api/v1/attachments/:id/content', { id })))
      const { job_id, receipt_id } = await current(createReceiptJob(book.id, ids))
      await pollAiJob(job_id, current, {
        mostReads: 60,
        failed: '识别任务未完成',
        tooLong: '识别还在进行。稍后再点「开始识别小票」，会接着查看结果。',
      })
      work.draft = await current(fetchReceiptDraft(receipt_id))
      guess(work.draft)
    })
  }

  function guess(receipt: ReceiptDraft) {
    const { category, tag } = guessReceiptCategory(receipt, expenses.value)
    const { choices } = work
    choices.accountId ||= review.bookableAccounts.value[0]?.id ?? ''
    choices.categoryId = category?.id ?? ''
    if (tag) choices.tag = tag
  }

  const commitReceiptReview = () =>
    review.book('提交小票失败', async () => {
      const receipt = work.draft!
      const booked = await bookReceipt(receipt)
      if (work.draft?.receipt_id === receipt.receipt_id) forget()
      return booked
    })

  async function bookReceipt(receipt: ReceiptDraft) {
    const { receipt_id, version, merchant_name, amounts } = receipt
    const { mode, accountId, categoryId, tag } = work.choices
    const items = receipt.items.map(changeOf)
    const saved = await updateReceiptDraft(receipt_id, {
      version,
      merchant_name: merchant_name || undefined,
      paid_total: amounts.paid_total || undefined,
      item_updates: items,
    })
    if (work.draft?.receipt_id === receipt_id) work.draft = saved
    return commitReceiptDraft(receipt_id, {
      version: saved.version,
      mode,
      account_id: accountId || review.bookableAccounts.value[0]?.id,
      category_id: categoryId || undefined,
      tag: tag.trim() || undefined,
      items,
      confirmed_paid_total: saved.amounts.paid_total || undefined,
    })
  }

  const changeOf = ({ receipt_item_id, raw_name, final_amount, category_id, included }: ReceiptItem) =>
    ({
      receipt_item_id,
      raw_name,
      final_amount: final_amount || undefined,
      category_id: work.choices.categoryId || category_id || undefined,
      included,
    }) satisfies ReceiptItemChange

  return {
    ...toRefs(work),
    expenses,
    choosePhotos,
    startReceiptRecognition,
    commitReceiptReview,
    resetReceiptWork,
  }
}
