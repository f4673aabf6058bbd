import { everydayAccounts } from '@/ledger/everyday-accounts'
import type { SentenceDraft } from '@/protocol/assistant'
import { asks } from '../reading/asks'
import { findAccount } from '../reading/find-account'
import { oneOf } from '../reading/one-of'
import { plainText } from '../reading/plain-text'
import { readSentence } from '../reading/read-sentence'
import { findDays } from '../reading/when/days'
import type { Asked } from './asked'
import { readSurroundings } from './draft-records'

type Change = Partial<SentenceDraft>

/** What a message puts right: 不对，晚饭是 48, or 是 30 不是 20. */
export interface Correction {
  /** What it calls the record. Without a name and an amount, it is about all of them: 不对，都是昨天的. */
  thing: string
  /** The amount that is wrong. */
  wrong?: number
  change: Change
  /** What it was spent on, for a record that was called otherwise. */
  kind: Change
}

const CORRECTING = oneOf`
  ^[\s哦噢啊诶又]*(?:不对|不是|错了)+ [说记打写搞弄听]错了 改[成为] 应该是 更正 才对`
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
  if (!drafts) return day || account ? [{ thing: '', change: told, kind: {} }] : []
  return drafts.map(({ amount, amount_minor, notes, type, category_id, category_name, category_icon }) => ({
    thing: notes,
    wrong: wrong === undefined ? undefined : Number(wrong),
    change: { ...told, amount, amount_minor },
    kind: { notes, type, category_id, category_name, category_icon },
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
  const { thing, change, kind } = correction
  if (!change.amount) return drafts?.map((draft) => ({ ...draft, ...change }))
  const named = drafts?.find(isMeant(correction))
  if (!drafts || (!named && thing && drafts.length > 1)) return undefined
  const wrong = named ?? drafts.at(-1)
  const right = { ...(!named && thing ? kind : {}), ...change }
  return drafts.map((draft) => (draft === wrong ? { ...draft, ...right } : draft))
}
