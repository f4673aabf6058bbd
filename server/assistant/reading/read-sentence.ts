import { everydayAccounts } from '@/ledger/everyday-accounts'
import { Failure } from '@/ledger/failure'
import { normalizeTags } from '@/ledger/tags'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { SentenceDraft } from '@/protocol/assistant'
import { asks } from './asks'
import { composeDraft, type Understanding } from './compose-draft'
import { findDays, tellsOfSomeDay } from './days'
import { findAccount } from './find-account'
import { followTime, type Told } from './follow-time'
import { findItems, type Item } from './items'
import { MEASURE } from './measure-words'
import { merchantIn, tidyNotes } from './notes'
import { findPaid } from './paid-amounts'
import { blankOut, isIn } from './places'
import { plainText } from './plain-text'
import { isNotSpent, readPurpose } from './purpose'
import { ASKED, askAbout, askAgain, askForAmount, NOT_SPENT, WHERE_ELSE } from './questions'
import { readKind, type Kind } from './read-kind'
import { readMinor } from './read-minor'
import { findTimes } from './times'

/** What a sentence is understood by. */
export interface Surroundings {
  today: string
  /** The time of day, for what happens today without a time of its own. */
  now?: string
  currency: string
  categories: CategoryRow[]
  accounts: AccountRow[]
  /** Where the sentence names no account: the id of the one that the person prefers. Else it is the first for everyday money. */
  usual?: Partial<Record<CategoryRow['type'], string | null>>
}

/** Records to be checked, or a sentence for the person that says what is missing or where it is done. */
export type Understood =
  { drafts: SentenceDraft[]; question?: undefined } | { drafts?: undefined; question: string }

const LONGEST_SENTENCE = 1000
/** More than these nobody could book together. */
const MOST_RECORDS = 50

/** Understands what someone spent or earned, in the words in which they would tell a friend. */
export function readSentence(sentence: string, surroundings: Surroundings): Understood {
  const { today, currency } = surroundings
  if (sentence.length > LONGEST_SENTENCE) return { question: '这段话太长了，请分几次说。' }
  const text = plainText(sentence)
  if (asks(text)) return { question: ASKED }
  // 比昨天多 20 tells of today.
  const days = findDays(text, today).filter(({ start }) => text[start - 1] !== '比')
  const times = findTimes(text)
  const plain = blankOut(text, [...days, ...times])
  const { amounts, paid, total, ...found } = findPaid(plain)
  if (found.doubt) return { question: askAbout(found) }
  if (!paid.length)
    return { question: WHERE_ELSE[readPurpose(text, true) ?? 'EXPENSE'] ?? askForAmount(currency) }
  if (paid.length > MOST_RECORDS) return { question: `一次最多记 ${MOST_RECORDS} 笔，请分几次说。` }
  if (isNotSpent(text)) return { question: NOT_SPENT }

  const unsaid = total ? blankOut(sentence, [total]) : sentence
  const read = itemReader(unsaid, { text, days, times }, surroundings)
  const items = findItems(plain, paid, amounts, [...days, ...times])
  const drafts: SentenceDraft[] = []
  for (const item of items) {
    try {
      drafts.push(read(item))
    } catch (error) {
      if (!(error instanceof Failure)) throw error
      const told = sentence.slice(item.start, item.end).replace(EDGES, '')
      return { question: items.length > 1 ? askAgain(told, error.message) : error.message }
    }
  }
  return { drafts }
}

const EDGES = /^[\s,，;；。、]+|[\s,，;；。、]+$/g

/** Reads one item after the other, since each leans on those before it. */
function itemReader(sentence: string, told: Told, surroundings: Surroundings) {
  const { text, days, times } = told
  const { today, now, currency, categories } = surroundings
  const accounts = everydayAccounts(surroundings.accounts)
  const ofAll = OF_ALL.exec(text)
  const dayOfAll = ofAll && days.find(isIn({ start: ofAll.index, end: ofAll.index + ofAll[0].length }))
  const accountOfAll = ofAll && findAccount(ofAll[0], accounts)
  const readTime = followTime(told, dayOfAll?.value ?? today)
  let former: Kind | undefined

  return (item: Item): SentenceDraft => {
    const { date, time } = readTime(item)
    const isAmidClause = !/(?:^|[,，;；。、！!\n])\s*$/.test(text.slice(0, item.start))
    const rest = blankOut(sentence, [item.amount, ...days, ...times]).slice(item.start, item.end)
    const tags = normalizeTags([...rest.matchAll(TAG)].map(([, tag]) => tag))
    const untagged = rest.replace(TAG, ' ')
    const named = findAccount(untagged.toLowerCase(), accounts) ?? accountOfAll
    const words = named && named !== accountOfAll ? blankOut(untagged, [named]) : untagged
    const read = readKind(words, untagged, categories)
    // 一件 199，一件 299: the second is what the first was.
    const { type, category, isGuess } = read.isGuess && COUNTS_ONLY.test(words) ? (former ?? read) : read
    former = { type, category, isGuess }
    const account =
      named?.account ?? accounts.find(({ id }) => id === surroundings.usual?.[type]) ?? accounts[0]
    const minor = readMinor(item.amount, text, currency)

    const draft: Understanding = {
      type,
      category,
      account,
      amount_minor: minor,
      trans_date: date,
      trans_time: date === today && now && (!time || time > now) ? now : time,
      notes: tidyNotes(isAmidClause ? words.replace(AND, '') : words, category),
      ...(tags.length && { tags }),
      merchant: merchantIn(words),
      ambiguities: [
        isGuess && category && `没有听出分类，先放在「${category.name}」`,
        named && !named.account && account && `账本里没有找到「${named.name}」，先记在「${account.name}」`,
        date > today && '日期在今天之后',
        !days.some(isIn(item)) && tellsOfSomeDay(rest) && '没有听出是哪一天，请核对日期',
        ABOUT.test(rest) && '金额是大概的',
      ].filter((doubt) => typeof doubt === 'string'),
    }
    return composeDraft(draft, currency)
  }
}

const COUNTS_ONLY = new RegExp(`^[\\s,，和一二两三四五六七八九十\\d]*(?:${MEASURE})?\\s*$`)
const OF_ALL = /(?<=^|[,，;；。、\s\d元块])(?:这些|以上)?(?:都|全部|全是)[^,，;；。、]*/
/** 牛奶 32 和面包 15: the second is 面包. */
const AND = /^\s*(?:和|跟|加上|以及|还有)/
const TAG = /#([^\s#,，。;；]+)/g
const ABOUT = /大概|大约|左右|差不多/
