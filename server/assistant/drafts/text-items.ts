/*
 * Carries records read from a text between two forms: drafts with minor units, and items whose
 * amounts are formatted text that a person can edit. `itemOf` gives each item a random id,
 * `changeItems` finds the item for an edit by that id, and `draftsOf` turns the items still
 * included back into drafts. Nothing is stored in between, so the caller has to hold the items and
 * pass them on. Date, category and account are settled anew in the last step, against the
 * surroundings given then.
 */
import { randomUUID } from 'node:crypto'
import { validateDate } from '@/ledger/calendar'
import { everydayAccounts } from '@/ledger/everyday-accounts'
import { findCategory } from '@/ledger/matching/find-category'
import { otherCategory } from '@/ledger/matching/pick-category'
import { formatMinorUnits, toMinorUnits } from '@/ledger/money'
import type { TextDraftChange, TextDraftItem } from '@/protocol/ai-drafts'
import type { SentenceDraft } from '@/protocol/assistant'
import { composeDraft } from '../reading/compose-draft'
import type { Surroundings } from '../reading/surroundings'

/** What was understood, in the form in which the person looks through it. */
export const itemOf = (draft: SentenceDraft): TextDraftItem => ({
  candidate_id: randomUUID(),
  type: draft.type,
  amount: formatMinorUnits(draft.amount_minor, draft.currency),
  occurred_at_local: [draft.trans_date, draft.trans_time].filter(Boolean).join(' '),
  category_id: draft.category_id,
  account_id: draft.account_id,
  notes: draft.notes,
  merchant: draft.merchant,
  tags: draft.tags,
  included: true,
  ambiguities: draft.ambiguities,
})

/** The items as the person has changed them. Only what they name is theirs to change. */
export function changeItems(
  items: TextDraftItem[],
  changes: TextDraftChange[],
  currency: string,
): TextDraftItem[] {
  // Of two changes with the same id the later one wins as a whole; they aren't merged. A change
  // whose id fits no item has no effect.
  const changed = new Map(changes.map((change) => [change.candidate_id, change]))
  return items.map((item) => {
    // These two are taken out because they need converting. The rest is spread over the item as it
    // is, so a key present with undefined overwrites as well.
    const { amount, included, ...change } = changed.get(item.candidate_id) ?? {}
    return {
      ...item,
      ...change,
      amount: amount === undefined ? item.amount : formatMinorUnits(toMinorUnits(amount, currency), currency),
      included: included === undefined ? item.included : Boolean(included),
    }
  })
}

/** Those items that are to be booked, as they will stand in the book. */
export function draftsOf(
  items: TextDraftItem[],
  { currency, categories, accounts, usual }: Surroundings,
  defaultAccountId?: string,
): SentenceDraft[] {
  // The first id that fits an account in the list wins, in the order given; an unknown id is
  // passed over like a missing one.
  const accountOf = (...ids: (string | null | undefined)[]) =>
    ids.map((wanted) => accounts.find(({ id }) => id === wanted)).find(Boolean) ??
    everydayAccounts(accounts)[0]

  return items
    .filter(({ included }) => included)
    .map(({ type, amount, occurred_at_local, category_id, account_id, notes, tags }) => {
      // Takes both 2024-05-01 12:30 and 2024-05-01T12:30. Without a time, `time` is undefined.
      const [day = '', time] = occurred_at_local.split(/[T ]/)
      const chosen = categories.find(({ id }) => id === category_id)
      return composeDraft(
        {
          type,
          amount_minor: toMinorUnits(amount, currency),
          trans_date: validateDate(day),
          trans_time: time,
          // An expense that has become an income still has its old category.
          category:
            chosen?.type === type
              ? chosen
              : (findCategory(notes, type, categories) ?? otherCategory(type, categories)),
          account: accountOf(account_id, defaultAccountId, usual?.[type]),
          notes,
          tags,
          ambiguities: [],
        },
        currency,
      )
    })
}
