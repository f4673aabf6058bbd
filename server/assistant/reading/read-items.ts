import { everydayAccounts } from '@/ledger/everyday-accounts'
import { normalizeTags } from '@/ledger/tags'
import type { SentenceDraft } from '@/protocol/assistant'
import { MEASURE } from './amounts/measure-words'
import { readMinor } from './amounts/read-minor'
import { composeDraft } from './compose-draft'
import { findAccount } from './find-account'
import type { Item } from './items'
import { merchantIn, tidyNotes, withoutAmount } from './notes'
import { blankOut, isIn } from './places'
import { WHICH_DAY } from './questions'
import { readKind, type Kind } from './read-kind'
import type { Surroundings } from './surroundings'
import { tellsOfSomeDay } from './when/days'
import { followTime, type Told } from './when/follow-time'

/** What is said of all items at once: 都是昨天用支付宝付的. */
const OF_ALL = /(?<=^|[,，;；。、\s\d元块])(?:这些|以上)?(?:都|全部|全是)[^,，;；。、]*/
const TAG = /#([^\s#,，。;；]+)/g
const ABOUT = /大概|大约|左右|差不多/
/** 一件, and the way back. */
export const SAYS_NO_MORE = new RegExp(`^[\\s,，和一二两三四五六七八九十\\d]*(?:${MEASURE}|回来|回程)?\\s*$`)

/** Reads one item after the other, since each leans on those before it. `sentence` is as the person wrote it. */
export function itemReader(sentence: string, told: Told, surroundings: Surroundings) {
  const { text, days, times, repeats } = told
  const { today, now, currency, categories, usual } = surroundings
  const accounts = everydayAccounts(surroundings.accounts)
  const ofAll = OF_ALL.exec(text)
  const dayOfAll = ofAll && days.find(isIn({ start: ofAll.index, end: ofAll.index + ofAll[0].length }))
  const accountOfAll = ofAll && findAccount(ofAll[0], accounts)
  const readTime = followTime(told, {
    date: dayOfAll?.value ?? today,
    isGuess: !dayOfAll && tellsOfSomeDay(ofAll?.[0] ?? ''),
  })
  const timeless = blankOut(sentence, [...days, ...times, ...repeats])
  let former: Kind | undefined

  return (item: Item): SentenceDraft[] => {
    const { date: day, isGuess: isSomeDay, time } = readTime(item)
    const said = withoutAmount(item, timeless)
    const tags = normalizeTags([...said.matchAll(TAG)].map(([, tag]) => tag))
    const untagged = said.replace(TAG, ' ')
    const own = findAccount(untagged.toLowerCase(), accounts)
    const words = own ? blankOut(untagged, [own]) : untagged

    const read = readKind(words, untagged, categories)
    // 一件 199，一件 299: the second is what the first was.
    const kind = read.isGuess && SAYS_NO_MORE.test(words) ? (former ?? read) : read
    former = kind
    const named = own ?? accountOfAll
    const account = named?.account ?? accounts.find(({ id }) => id === usual?.[kind.type]) ?? accounts[0]

    const doubts = [
      kind.isGuess && kind.category && `没有听出分类，先放在「${kind.category.name}」`,
      named && !named.account && account && `账本里没有找到「${named.name}」，先记在「${account.name}」`,
      isSomeDay && WHICH_DAY,
      ABOUT.test(said) && '金额是大概的',
    ]
    const heard = {
      type: kind.type,
      category: kind.category,
      account,
      amount_minor: readMinor(item.amount, text, currency),
      notes: tidyNotes(isAmidClause(item, text) ? words.replace(AND, '') : words, kind.category),
      ...(tags.length && { tags }),
      merchant: merchantIn(words),
    }
    const onDay = (date: string) =>
      composeDraft(
        {
          ...heard,
          trans_date: date,
          trans_time: date === today && now && (!time || time > now) ? now : time,
          ambiguities: [...doubts, date > today && '日期在今天之后'].filter(
            (doubt) => typeof doubt === 'string',
          ),
        },
        currency,
      )
    const isRepeated = repeats.some(isIn(item))
    return (isRepeated ? days.filter(isIn(item)).at(-1)!.all : [day]).map(onDay)
  }
}

/** 牛奶 32 和面包 15: the second is 面包. */
const AND = /^\s*(?:和|跟|加上|以及|还有)/

const isAmidClause = ({ start }: Item, text: string) =>
  !/(?:^|[,，;；。、！!\n])\s*$/.test(text.slice(0, start))
