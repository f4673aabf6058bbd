import { Failure } from '@/base/failure'

/** What a family's devices tell each other: who shares an expense. It never enters the ledger by itself. */
export interface SharedExpenseDraft {
  kind: 'SHARED_EXPENSE_DRAFT'
  amount_minor: number
  currency: string
  notes: string
  participants: string[]
}

export const LONGEST_NOTES = 2000
const MOST_PARTICIPANTS = 50
const LONGEST_NAME = 80

/** Refuses what nobody may send, whoever has written it. */
export function checkDraft(draft: unknown): asserts draft is SharedExpenseDraft {
  const { kind, amount_minor, currency, notes, participants } = Object(draft)
  const isSound =
    kind === 'SHARED_EXPENSE_DRAFT' &&
    Number.isSafeInteger(amount_minor) &&
    amount_minor > 0 &&
    isText(currency, 3) &&
    /^[A-Z]{3}$/.test(currency) &&
    isText(notes, LONGEST_NOTES) &&
    Array.isArray(participants) &&
    participants.length <= MOST_PARTICIPANTS &&
    participants.every((name) => name && isText(name, LONGEST_NAME))
  if (!isSound) throw new Failure('加密草稿金额、币种或成员格式无效')
}

const isText = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.length <= longest

/** What a person has typed of a shared expense. */
export interface DraftForm {
  amount: string
  participants: string
  notes: string
}

/** Amounts are in yuan, whatever the currency of the book. */
export function readForm({ amount, participants, notes }: DraftForm): SharedExpenseDraft {
  const [, yuan, cents = ''] = /^(\d+)(?:\.(\d{1,2}))?$/.exec(amount.trim()) ?? []
  if (!yuan) throw new Failure('请填写大于零且最多两位小数的人民币金额')
  return {
    kind: 'SHARED_EXPENSE_DRAFT',
    amount_minor: Number(yuan + cents.padEnd(2, '0')),
    currency: 'CNY',
    notes,
    participants: participants
      .split(/[，,]/)
      .map((name) => name.trim())
      .filter(Boolean),
  }
}
