import { Type, type Static } from 'typebox'
import { validateDate } from '@/ledger/calendar'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { Failure } from '@/base/failure'
import { readFigure } from '@/ledger/figures'
import { findCategory } from '@/ledger/matching/find-category'
import { otherCategory } from '@/ledger/matching/pick-category'
import { toMinorUnits } from '@/ledger/money'
import type { SentenceDraft } from '@/protocol/assistant'
import type { Answer } from '../figures/answer'
import { amountsSaid } from './amounts-said'
import { composeDraft } from './compose-draft'
import { meansCurrency } from './amounts/currencies'
import { plainText } from './plain-text'
import { readPurpose } from './purpose'
import { WHERE_ELSE, WHICH_DAY } from './questions'
import { readSentence } from './read-sentence'
import type { Surroundings } from './surroundings'
import type { Asked } from '../figures/asked'
import { draftRecords, readSurroundings, showDrafts } from './draft-records'

const text = (description: string) => Type.Optional(Type.String({ description }))

const DraftWish = Type.Object({
  type: Type.Enum(['EXPENSE', 'INCOME']),
  amount: Type.String({
    description: 'Decimal text, as the person said it',
    pattern: '^\\d{1,10}(\\.\\d{1,4})?$',
  }),
  day: text('YYYY-MM-DD; today without one'),
  time: text('HH:mm'),
  category: text('Name of a category of the book'),
  account: text('Name of an account of the book'),
  notes: text('What it was for, in words of the message'),
})

export type DraftWishes = Static<typeof DraftWishes>
export const DraftWishes = Type.Object({ records: Type.Array(DraftWish, { minItems: 1, maxItems: 20 }) })

/**
 * The drafts of a model, as far as the message bears them out. Where one of its amounts does not stand there, the reading of
 * the rules holds.
 */
export function draftAsTold(asked: Asked, records: DraftWishes['records']): Answer {
  const surroundings = readSurroundings(asked)
  const said = readableAmounts(asked, surroundings.currency)
  const read = readSentence(asked.message, surroundings).drafts ?? []
  const drafts: SentenceDraft[] = []
  for (const record of records) {
    const place = said.indexOf(readFigure(record.amount)!)
    if (place < 0) return draftRecords(asked)
    said.splice(place, 1)
    const same = read.findIndex(({ amount }) => amount === Number(record.amount))
    const [byRules] = same < 0 ? [] : read.splice(same, 1)
    drafts.push(draftOf(record, asked.message, surroundings, byRules))
  }
  return showDrafts(asked, drafts)
}

function readableAmounts({ message, today }: Asked, currency: string) {
  return amountsSaid(message, today)
    .filter((amount) => !amount.isVague && (!amount.currency || meansCurrency(amount.currency, currency)))
    .map(({ value }) => value)
}

/** What the model leaves open, the rules may have read. What is no expense and no income it can't make one. */
function draftOf(
  record: DraftWishes['records'][number],
  message: string,
  surroundings: Surroundings,
  byRules?: SentenceDraft,
) {
  const { type, amount, notes = '', time = byRules?.trans_time } = record
  const { today, now, currency, categories } = surroundings
  // Models reckon badly with weekdays, and like to invent a day where none was said.
  const heard = byRules?.trans_date ?? today
  const trans_date = heard === today && record.day ? validateDate(record.day) : heard
  const accounts = everydayAccounts(surroundings.accounts)
  const own = message.includes(notes) ? notes : ''
  const elsewhere = WHERE_ELSE[readPurpose(plainText(own || message), true)!]
  if (elsewhere) throw new Failure(elsewhere)
  const category = categories.find((row) => row.type === type && row.name === record.category)
  return composeDraft(
    {
      type,
      amount_minor: toMinorUnits(amount, currency),
      trans_date,
      trans_time: /^([01]\d|2[0-3]):[0-5]\d$/.test(time ?? '')
        ? time
        : trans_date === today
          ? now
          : undefined,
      category: category ?? findCategory(own, type, categories) ?? otherCategory(type, categories),
      account:
        accounts.find(({ name }) => name === record.account) ??
        accounts.find(({ id }) => id === byRules?.account_id) ??
        accounts.find(({ id }) => id === surroundings.usual?.[type]) ??
        accounts[0],
      notes: own,
      tags: byRules?.tags,
      merchant: byRules?.merchant,
      ambiguities:
        trans_date === heard
          ? (byRules?.ambiguities.filter((doubt) => doubt === WHICH_DAY) ?? [])
          : ['日期由 AI 判断，请核对'],
    },
    currency,
  )
}
