import { everydayAccounts } from '@/ledger/everyday-accounts'
import { Failure } from '@/ledger/failure'
import { currencyExponent, toMinorUnits } from '@/ledger/money'
import { writeFigure } from '@/ledger/figures'
import { normalizeTags } from '@/ledger/tags'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import type { SentenceDraft } from '@/protocol/assistant'
import { composeDraft, type Understanding } from './compose-draft'
import { currencyName, meansCurrency } from './currencies'
import { findDays, type Found } from './days'
import { findAccount } from './find-account'
import { findCategory, otherCategory } from './find-category'
import { findItems, type Item } from './items'
import { MEASURE } from './measure-words'
import { merchantIn, tidyNotes } from './notes'
import { findPaid, type Paid } from './paid-amounts'
import { blankOut, plainText } from './plain-text'
import { readPurpose, type Purpose } from './purpose'
import { findTimes, usualTime } from './times'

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

/** Understands what someone spent or earned, in the words in which they would tell a friend. */
export function readSentence(sentence: string, surroundings: Surroundings): Understood {
  const { today, currency } = surroundings
  const text = plainText(sentence)
  const days = findDays(text, today)
  const times = findTimes(text)
  const plain = blankOut(text, [...days, ...times])
  const { amounts, paid, total, ...found } = findPaid(plain)
  if (found.doubt) return { question: askAbout(found) }
  if (!paid.length)
    return { question: WHERE_ELSE[readPurpose(text, true) ?? 'EXPENSE'] ?? askForAmount(currency) }

  const unsaid = total ? blankOut(sentence, [total]) : sentence
  const read = itemReader({ sentence: unsaid, text, days, times }, surroundings)
  try {
    return { drafts: findItems(plain, paid, amounts).map(read) }
  } catch (error) {
    if (error instanceof Failure) return { question: error.message }
    throw error
  }
}

interface Told {
  sentence: string
  text: string
  days: Found<string>[]
  times: Found<string>[]
}

/** Reads one item after the other: a day said once holds for what follows. */
function itemReader({ sentence, text, days, times }: Told, surroundings: Surroundings) {
  const { today, now, currency, categories } = surroundings
  const accounts = everydayAccounts(surroundings.accounts)
  const ofAll = OF_ALL.exec(text)
  const dayOfAll = ofAll && days.find(isIn({ start: ofAll.index, end: ofAll.index + ofAll[0].length }))
  const accountOfAll = ofAll && findAccount(ofAll[0], accounts)
  let former: { date: string; time?: string; kind?: Kind } = { date: dayOfAll?.value ?? today }

  return (item: Item): SentenceDraft => {
    const own = text.slice(item.start, item.end)
    const date = days.filter(isIn(item)).at(-1)?.value
    const carried = !date || date === former.date ? former.time : undefined
    const trans_date = date ?? former.date
    const time = times.find(isIn(item))?.value ?? usualTime(own) ?? carried

    const rest = blankOut(sentence, [item.amount, ...days, ...times]).slice(item.start, item.end)
    const tags = normalizeTags([...rest.matchAll(TAG)].map(([, tag]) => tag))
    const untagged = rest.replace(TAG, ' ')
    const named = findAccount(untagged.toLowerCase(), accounts) ?? accountOfAll
    const words = named && named !== accountOfAll ? blankOut(untagged, [named]) : untagged
    const read = readCategory(words, untagged, categories)
    // 一件 199，一件 299: the second is what the first was.
    const { type, category, isGuess } = read.isGuess && COUNTS_ONLY.test(words) ? (former.kind ?? read) : read
    former = { date: trans_date, time, kind: { type, category, isGuess } }
    const account =
      named?.account ?? accounts.find(({ id }) => id === surroundings.usual?.[type]) ?? accounts[0]
    const minor = readMinor(item, text, currency)

    const draft: Understanding = {
      type,
      category,
      account,
      amount_minor: minor,
      trans_date,
      trans_time: trans_date === today && now && (!time || time > now) ? now : time,
      notes: tidyNotes(words, category),
      ...(tags.length && { tags }),
      merchant: merchantIn(words),
      ambiguities: [
        isGuess && category && `没有听出分类，先放在「${category.name}」`,
        named && !named.account && account && `账本里没有找到「${named.name}」，先记在「${account.name}」`,
        trans_date > today && '日期在今天之后',
        ABOUT.test(own) && '金额是大概的',
      ].filter((doubt) => typeof doubt === 'string'),
    }
    return composeDraft(draft, currency)
  }
}

const isIn = (range: { start: number; end: number }) => (found: Found<unknown>) =>
  range.start <= found.start && found.start < range.end

interface Kind {
  type: CategoryRow['type']
  category?: CategoryRow
  isGuess: boolean
}

const COUNTS_ONLY = new RegExp(`^[\\s,，和一二两三四五六七八九十\\d]*(?:${MEASURE})\\s*$`)
const OF_ALL = /(?<=^|[,，;；。、\s])(?:这些|以上)?(?:都|全部|全是)[^,，;；。、]*/
const TAG = /#([^\s#,，。;；]+)/g
const ABOUT = /大概|大约|左右|差不多/

function readCategory(words: string, told: string, categories: CategoryRow[]): Kind {
  // 转账 says how it was paid, not what for.
  const spentOn = findCategory(words.replaceAll('转账', ''), 'EXPENSE', categories)
  const purpose = readPurpose(told.replace(/\s+/g, ''), Boolean(spentOn))
  const elsewhere = purpose && WHERE_ELSE[purpose]
  if (elsewhere) throw new Failure(elsewhere)

  const earnedAs = findCategory(words, 'INCOME', categories)
  const isNamed = earnedAs && !earnedAs.name.startsWith('其他') && words.includes(earnedAs.name)
  const isEarned = purpose === 'INCOME' || (!purpose && isNamed && (!spentOn || !tidyNotes(words, earnedAs)))
  const type = isEarned ? 'INCOME' : 'EXPENSE'
  const found = isEarned ? earnedAs : spentOn
  return { type, category: found ?? otherCategory(type, categories), isGuess: !found }
}

function readMinor({ amount }: Item, text: string, currency: string): number {
  const name = currencyName(currency)
  const written = text.slice(amount.start, amount.end).trim()
  if (amount.currency && !meansCurrency(amount.currency, currency)) {
    throw new Failure(
      `这个账本记的是${name}，「${written}」是另一种货币。请先在「更多」里的汇率换算器换算，再告诉我是多少${name}。`,
    )
  }
  const digits = currencyExponent(currency)
  const decimals = writeFigure(amount.value).split('.')[1]?.length ?? 0
  if (decimals > digits) {
    const most = digits ? `最多有 ${digits} 位小数` : '没有小数'
    throw new Failure(`${name}的金额${most}，「${written}」记不下。请告诉我准确的金额。`)
  }
  return toMinorUnits(writeFigure(amount.value), currency)
}

const WHERE_ELSE: Partial<Record<Purpose, string>> = {
  LOAN: '借出、借入和归还都不算收入或支出。请在「资产」页添加「债权借出」或「信用卡/负债」账户，再用「转账」记到那里。',
  TRANSFER: '这是账户之间的转账，不算收入或支出。请在「资产」页点「转账」来记。',
  INVESTMENT: '买入理财产品不算支出。请在「资产」页的「资产管家」里记录持仓。',
}

function askAbout({ doubt, about }: Pick<Paid, 'doubt' | 'about'>): string {
  switch (doubt) {
    case 'VAGUE':
      return `「${about}」具体是多少？说出准确的金额，我就能记下来。`
    case 'CHANGE_GIVEN':
      return '扣掉找回的钱，实际花了多少？'
    case 'UNIT_PRICE':
      return '听到的是单价，一共花了多少？'
    default:
      return '各笔加起来和总数对不上，请核对金额后再说一次。'
  }
}

const askForAmount = (currency: string) =>
  `没有听到金额，这一笔是多少钱？可以这样说：「昨天打车 ${currencyExponent(currency) ? '23.5' : '980'}」`
