import { CATEGORY_WORDS } from '@/ledger/matching/category-words'
import { CLUES } from '@/ledger/matching/clues'
import { ownCategory } from '@/ledger/matching/find-category'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { openJournal } from '../../journal/journal'
import type { Asked } from '../figures/asked'
import type { Subject } from '../figures/look-up'
import { wordIn } from './word-in'

/** The names that a book has for things. */
export interface Names {
  categories: CategoryRow[]
  accounts: AccountRow[]
}

export function readNames({ database, book }: Pick<Asked, 'database' | 'book'>): Names {
  const journal = openJournal(database, book)
  return { categories: journal.listLive('category'), accounts: journal.listLive('account') }
}

const QUOTED = /(标签)?\s?(?:「([^」]+)」|【([^】]+)】|“([^”]+)”|"([^"]+)"|『([^』]+)』)/u
const TAGGED = /#([^\s#,，。？?的]+)|标签\s?([^\s,，。？?的]+?)(?=的|[,，。？?\s]|一共|总共|合计|花|有|$)/u

/** What a card calls a business that has no name. */
const NAMELESS = '业务'

/** The tags, categories, accounts or the word that a question is about; its periods are blanked out. */
export function findSubjects(question: string, names: Names, takesAnyWord: boolean): Subject[] {
  const quoted = QUOTED.exec(question)
  const tag = TAGGED.exec(question)
  const name = quoted?.slice(2).find(Boolean)?.trim()
  if (name === NAMELESS) return []
  if (quoted?.[1] && name) return [tagged(name)]
  if (name) return [named(name, names) ?? { name, selection: { keyword: name } }]
  if (tag) return [tagged(tag[1] ?? tag[2]!)]

  // Whoever goes on after a comma says how to answer.
  const [clause = ''] = question.split(/[,，。;；!！?？:：\n]/).filter((part) => part.trim())
  const parts = clause.split(/[和跟与、]|还是|加(?!油)/).map((part) => thingsIn(part, names, takesAnyWord))
  return parts.every(({ length }) => length) ? parts.flat() : thingsIn(clause, names, takesAnyWord)
}

function thingsIn(clause: string, names: Names, takesAnyWord: boolean): Subject[] {
  const own = namesIn(clause, names)
  if (own.length) return own

  let rest = clause
  const meant = CATEGORY_WORDS.flatMap(([category, meaning]) => {
    const word = meaning.split(' ').find((one) => clause.includes(one))
    const subject = word ? meantBy(category, names) : []
    if (subject.length) rest = rest.replace(word!, ' ')
    return subject
  })
  // 吃饭买菜打车 are three things, but in 和同事吃饭 the rest doesn't matter.
  if ((meant.length === 1 && !/分别|各/.test(clause)) || !takesAnyWord) return meant
  const word = wordIn(rest)
  // 这个月吃了多少 names nothing but what was done.
  const isDeed = !word || /^(?:出去)?[吃喝穿玩]+$/.test(word)
  if (isDeed) return meant.length ? meant : doneIn(clause, names)
  return [...meant, ...partWord(word).map((name) => ({ name, selection: { keyword: name } }))]
}

const DEEDS: [deed: RegExp, category: string][] = [
  [/[吃喝]/, '餐饮'],
  [/穿/, '服饰'],
  [/玩/, '娱乐'],
]

const doneIn = (clause: string, names: Names) =>
  DEEDS.flatMap(([deed, category]) => (deed.test(clause) ? meantBy(category, names) : []))

const KNOWN = new Set(CLUES.map(({ word }) => word).filter(({ length }) => length > 1))

/** 房租水电 are two things. */
function partWord(word: string): string[] {
  const place = [...word].findIndex((_, at) => KNOWN.has(word.slice(0, at)) && KNOWN.has(word.slice(at)))
  return place < 0 || KNOWN.has(word) ? [word] : [word.slice(0, place), word.slice(place)]
}

/** The longest names first: in 汽车 no 车 is meant. */
function namesIn(clause: string, names: Names): Subject[] {
  const rows = [...names.categories, ...names.accounts].sort((a, b) => b.name.length - a.name.length)
  let rest = clause.toLowerCase()
  return rows.flatMap(({ name }) => {
    if (name.length < 2 || !rest.includes(name.toLowerCase())) return []
    rest = rest.replaceAll(name.toLowerCase(), ' ')
    return named(name, names)!
  })
}

const tagged = (name: string): Subject => ({ name: `#${name}`, selection: { tag: name } })

/** What the book calls one of our categories. */
function meantBy(category: string, names: Names): Subject[] {
  const own = ownCategory(category, names.categories)
  return own ? [{ name: own.name, selection: { category_id: own.id } }] : []
}

function named(name: string, { categories, accounts }: Names): Subject | undefined {
  const same = (row: { name: string }) => row.name.toLowerCase() === name.toLowerCase()
  const category = categories.find(same)
  if (category) return { name: category.name, selection: { category_id: category.id } }
  const account = accounts.find(same)
  return account && { name: account.name, selection: { account_id: account.id } }
}
