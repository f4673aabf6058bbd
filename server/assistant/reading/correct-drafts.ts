import { everydayAccounts } from '@/ledger/everyday-accounts'
import type { SentenceDraft } from '@/protocol/assistant'
import { asks } from './asks'
import { findAccount } from './find-account'
import { oneOf } from './one-of'
import { plainText } from './plain-text'
import { readSentence } from './read-sentence'
import { findDays } from './when/days'
import type { Asked } from '../figures/asked'
import { readSurroundings } from './draft-records'

type Change = Partial<SentenceDraft>

/** What a message puts right: 不对，晚饭是 48, or 是 30 不是 20. */
export interface Correction {
  /** What it says of the record. */
  thing: string
  /** The amount that is wrong. */
  wrong?: number
  change: Change
  /** For a record that was called otherwise: 不对，是晚饭 48. */
  kind?: Change
}

const BEGINS = /^[\s哦噢啊诶又]*(?:不对|[说记打写搞弄听]?错了)+/
const CORRECTING = oneOf`${BEGINS} [说记打写搞弄听]错了 改[成为] 应该是 更正 才对`
const WRONG = /不是\s*(\d+(?:\.\d+)?)\s*[元块]?/

/** Nothing when a message corrects no record. */
export function readCorrections(asked: Asked): Correction[] {
  const text = plainText(asked.message)
  const wrong = WRONG.exec(text)?.[1]
  if ((!wrong && !CORRECTING.test(text)) || asks(text)) return []

  const right = text.replace(WRONG, ' ').replace(new RegExp(CORRECTING, 'gu'), ' ')
  const surroundings = readSurroundings(asked)
  const [day] = findDays(right, asked.today)
  const account = findAccount(right, everydayAccounts(surroundings.accounts))?.account
  const told: Change = {
    ...(day && { trans_date: day.value }),
    ...(account && { account_id: account.id, account_name: account.name }),
  }
  const { drafts } = readSentence(right, surroundings)
  // 应该是 and 改成 may also be said of something new.
  const isSure = BEGINS.test(text)
  if (!drafts) return isSure && (day || account) ? [{ thing: right, change: told }] : []
  return drafts.map(({ amount, amount_minor, notes, type, category_id, category_name, category_icon }) => ({
    thing: notes,
    wrong: wrong === undefined ? undefined : Number(wrong),
    change: { ...told, amount, amount_minor },
    kind: isSure ? { notes, type, category_id, category_name, category_icon } : undefined,
  }))
}

/** Whether a correction names this draft. */
export const isMeant =
  ({ thing, wrong }: Correction) =>
  ({ notes, amount }: SentenceDraft) =>
    wrong === amount || Boolean(thing && notes && (notes.includes(thing) || thing.includes(notes)))

/** The drafts as they should have been. Nothing when it isn't clear which one is wrong. */
export function correctDrafts(
  drafts: SentenceDraft[] | undefined,
  correction: Correction,
): SentenceDraft[] | undefined {
  if (!drafts) return undefined
  const { thing, change, kind } = correction
  const named = drafts.filter(isMeant(correction))
  const put = (wrong: SentenceDraft[], right: Change) =>
    drafts.map((draft) => (wrong.includes(draft) ? { ...draft, ...right } : draft))

  // 不对，都是昨天的.
  if (!change.amount) return put(named.length ? named : drafts, change)
  if (named.length || !thing) return put([named[0] ?? drafts.at(-1)!], change)
  return kind && drafts.length === 1 ? put(drafts, { ...kind, ...change }) : undefined
}
