import { formatChinaTime, formatLocalDate } from '@/ledger/calendar'
import { findCategory } from '@/ledger/matching/find-category'
import { otherCategory } from '@/ledger/matching/pick-category'
import { toMinorUnits } from '@/ledger/money'
import { normalizeTags } from '@/ledger/tags'
import type { ReceiptCommit } from '@/protocol/picture-drafts'
import { tellAmount } from '../../../accounting/amounts'
import type { Draft as RecordDraft } from '../../../records/book-records'
import { Refusal } from '../../../requests/refusal'
import { composeDraft, recordOf } from '../../reading/compose-draft'
import type { Surroundings } from '../../reading/surroundings'
import { chooseAccount } from '../request-reading'
import type { Receipt } from './receipt-drafts'

type Choices = Pick<ReceiptCommit, 'mode' | 'account_id' | 'category_id' | 'tag'>

interface Bought {
  words: string
  amount_minor: number
  category_id?: string | null
  receipt_item_id?: string
}

/** What is booked of a receipt: one record, or one for each item that is ticked. */
export function recordsOf(
  receipt: Receipt,
  { mode, account_id, category_id, tag }: Choices,
  { currency, categories, accounts }: Surroundings,
): RecordDraft[] {
  const [day, time] = receipt.occurred_at_local?.split(' ') ?? [formatLocalDate(), formatChinaTime()]
  const bought = mode === 'SUMMARY' ? [wholeOf(receipt, currency)] : eachOf(receipt, currency)
  return bought.map(({ words, amount_minor, category_id: own, receipt_item_id }) => {
    const chosen = categories.find(({ id, type }) => type === 'EXPENSE' && id === (own ?? category_id))
    const draft = composeDraft(
      {
        type: 'EXPENSE',
        amount_minor,
        trans_date: day!,
        trans_time: time,
        category:
          chosen ?? findCategory(words, 'EXPENSE', categories) ?? otherCategory('EXPENSE', categories),
        account: chooseAccount(accounts, account_id),
        notes: words,
        tags: normalizeTags(tag?.trim() ? [tag] : []),
        ambiguities: [],
      },
      currency,
    )
    return { ...recordOf(draft, 'AI_RECEIPT'), ...(receipt_item_id && { receipt_item_id }) }
  })
}

function wholeOf({ merchant_name, paid_total }: Receipt, currency: string): Bought {
  if (!paid_total) throw new Refusal(422, '请填写实付总额')
  return { words: merchant_name, amount_minor: toMinorUnits(paid_total, currency) }
}

function eachOf({ merchant_name, paid_total, items }: Receipt, currency: string): Bought[] {
  const ticked = items.filter(({ included }) => included)
  if (!ticked.length) throw new Refusal(422, '请至少勾选一项明细')
  const bought = ticked.map(({ raw_name, final_amount, category_id, receipt_item_id }) => {
    if (!final_amount) throw new Refusal(422, `请填写「${raw_name || '未命名商品'}」的金额`)
    const words = [merchant_name, raw_name].filter(Boolean).join(' ')
    return { words, amount_minor: toMinorUnits(final_amount, currency), category_id, receipt_item_id }
  })
  const sum = bought.reduce((so, { amount_minor }) => so + BigInt(amount_minor), 0n)
  if (paid_total && ticked.length === items.length && sum !== BigInt(toMinorUnits(paid_total, currency))) {
    const [all, paid] = [sum, BigInt(toMinorUnits(paid_total, currency))].map((amount) =>
      tellAmount(amount, currency),
    )
    throw new Refusal(422, `明细合计 ${all}，实付总额 ${paid}，请改到一致，或改为汇总一笔入账`)
  }
  return bought
}
