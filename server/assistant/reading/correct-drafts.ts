import { everydayAccounts } from '@/ledger/everyday-accounts'
import type { CategoryRow } from '@/ledger/types'
import type { SentenceDraft } from '@/protocol/assistant'
import { amountsSaid } from './amounts-said'
import { asks } from './asks'
import { findAccount } from './find-account'
import { oneOf } from './one-of'
import { blankOut } from './places'
import { plainText } from './plain-text'
import { SAYS_NO_MORE } from './read-items'
import { readSentence } from './read-sentence'
import type { Surroundings } from './surroundings'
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
  /** The category that it names, which may be one for expenses and one for incomes. */
  categories?: CategoryRow[]
  /** Only with the draft right before it this is a correction: 是昨天买的. A mere 昨天 or 打车 must answer its doubt. */
  leansOn?: 'DRAFT' | 'DAY' | 'KIND'
}

const BEGINS = /^[\s哦噢啊诶又]*(?:不对|[说记打写搞弄听]?错了)+/
const CORRECTING = oneOf`${BEGINS} [说记打写搞弄听]错了 改[成为] 应该是 更正 才对`
const WRONG = /不是\s*(\d+(?:\.\d+)?)\s*[元块]?/

/** Which time a day lies in that is named alone: 上 before 周三, 上个月 before 5 号. */
const WITHIN: [day: RegExp, time: RegExp][] = [
  [/^\s*(?:周|星期|礼拜)/, /上上?个?(?=周|星期|礼拜)/],
  [/^\s*[\d一二三四五六七八九十]+[号日]/, /上上?个?月/],
  [/^\s*[\d一二三四五六七八九十]+月/, /[前去]年/],
]

/** Nothing when a message corrects no record. After 上周打车 20 in `former`, 周三 is the one of that week. */
export function readCorrections(asked: Asked, former = ''): Correction[] {
  const time = WITHIN.find(([day]) => day.test(asked.message))?.[1].exec(former)?.[0] ?? ''
  const text = plainText(time + asked.message)
  const wrong = WRONG.exec(text)?.[1]
  if (asks(text)) return []
  if (!wrong && !CORRECTING.test(text)) return readAddition(asked, text) ?? readKind(asked, former)

  const right = text.replace(WRONG, ' ').replace(new RegExp(CORRECTING, 'gu'), ' ')
  const surroundings = readSurroundings(asked)
  const { change: told } = readWhenAndHow(right, asked.today, surroundings)
  const { drafts } = readSentence(right, surroundings)
  // 应该是 and 改成 may also be said of something new.
  const isSure = BEGINS.test(text)
  if (!drafts) {
    const categories = surroundings.categories.filter(({ name }) => right.includes(name.toLowerCase()))
    if (/分类/.test(text) && categories.length) return [{ thing: '', change: told, categories }]
    return isSure && Object.keys(told).length ? [{ thing: right, change: told }] : []
  }
  return drafts.map(({ amount, amount_minor, notes, type, category_id, category_name, category_icon }) => {
    // 不对，两杯，32 is still about the same.
    const saysMore = !SAYS_NO_MORE.test(notes)
    return {
      thing: saysMore ? notes : '',
      wrong: wrong === undefined ? undefined : Number(wrong),
      change: { ...told, amount, amount_minor },
      kind: isSure && saysMore ? { notes, type, category_id, category_name, category_icon } : undefined,
    }
  })
}

const FILLING = /[\s,，。!！是的都了用刷买付花记吃喝打坐在]/g

/** 是昨天买的 and 用信用卡付的 say nothing of a new record. */
function readAddition(asked: Asked, text: string): Correction[] | undefined {
  const { change, places } = readWhenAndHow(text, asked.today, readSurroundings(asked))
  if (!places.length || blankOut(text, places).replace(FILLING, '')) return undefined
  const isSaidOfIt = /^\s*[是用刷]|的[。!！\s]*$/.test(text)
  return [{ thing: '', change, leansOn: isSaidOfIt ? 'DRAFT' : 'DAY' }]
}

/** After a mere 120, 打车 says what it was for. */
function readKind(asked: Asked, former: string): Correction[] {
  if (amountsSaid(asked.message, asked.today).length) return []
  const { drafts = [] } = readSentence(`${former} ${asked.message}`, readSurroundings(asked))
  const [draft, another] = drafts
  if (!draft || another || draft.ambiguities.some(isAboutKind)) return []
  const { notes, type, category_id, category_name, category_icon } = draft
  const change = { notes, type, category_id, category_name, category_icon }
  return [{ thing: '', change, leansOn: 'KIND' }]
}

/** The day and the account that a text names, and where. */
function readWhenAndHow(text: string, today: string, { accounts }: Surroundings) {
  const [day] = findDays(text, today)
  const named = findAccount(text, everydayAccounts(accounts))
  const account = named?.account
  const change: Change = {
    ...(day && { trans_date: day.value }),
    ...(account && { account_id: account.id, account_name: account.name }),
  }
  return { change, places: [...(day ? [day] : []), ...(account ? [named] : [])] }
}

/** Whether a correction names this draft. */
export const isMeant =
  ({ thing, wrong }: Correction) =>
  ({ notes, amount }: SentenceDraft) =>
    wrong === amount || Boolean(thing && notes && (notes.includes(thing) || thing.includes(notes)))

const KIND_IN_DOUBT = /没有听出分类/

/** Whether a doubt is what money was spent on. */
export const isAboutKind = (doubt: string) => KIND_IN_DOUBT.test(doubt)

const SETTLED: [field: keyof Change, doubt: RegExp][] = [
  ['trans_date', /日期/],
  ['account_id', /账本里没有找到/],
  ['category_id', KIND_IN_DOUBT],
  ['amount', /金额是大概的/],
]

/** The doubts that a change leaves. */
const left = ({ ambiguities }: SentenceDraft, change: Change) =>
  ambiguities.filter((doubt) => !SETTLED.some(([field, about]) => field in change && about.test(doubt)))

/** The drafts as they should have been. Nothing when it isn't clear which one is wrong. */
export function correctDrafts(
  drafts: SentenceDraft[] | undefined,
  correction: Correction,
): SentenceDraft[] | undefined {
  if (!drafts) return undefined
  const { thing, change, kind, categories } = correction
  const named = drafts.filter(isMeant(correction))
  const put = (wrong: SentenceDraft[], right: Change) =>
    drafts.map((draft) =>
      wrong.includes(draft) ? { ...draft, ...right, ambiguities: left(draft, right) } : draft,
    )

  if (categories) {
    const [draft, another] = drafts
    const category = categories.find(({ type }) => type === draft!.type) ?? categories[0]!
    const { id, name, icon_key, type } = category
    const chosen = { type, category_id: id, category_name: name, category_icon: icon_key }
    return another ? undefined : put(drafts, { ...change, ...chosen })
  }
  // 不对，都是昨天的.
  if (!change.amount) return put(named.length ? named : drafts, change)
  if (named.length || !thing) return put([named[0] ?? drafts.at(-1)!], change)
  return kind && drafts.length === 1 ? put(drafts, { ...kind, ...change }) : undefined
}
