import { CATEGORY_WORDS } from '@/ledger/matching/category-words'
import { CLUES } from '@/ledger/matching/clues'
import { findCategory, ownCategory } from '@/ledger/matching/find-category'
import type { AccountRow, CategoryRow } from '@/ledger/types'
import { openJournal } from '../../journal/journal'
import type { Asked } from '../figures/asked'
import type { Subject } from '../figures/look-up'
import { findAccounts } from '../reading/find-account'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import { wordsFor } from './same-things'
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
  if (name) return [known(name, names) ?? wordSubject(name, names)]
  if (tag) return [tagged(tag[1] ?? tag[2]!)]

  // Whoever goes on after a comma says how to answer.
  const [clause = ''] = question.split(/[,，。;；!！?？:：\n]/).filter((part) => part.trim())
  const parts = clause
    .split(/[和跟与、比]|还是|加(?!油|起来|一起)/)
    .map((part) => thingsIn(part, names, takesAnyWord))
  return parts.every(({ length }) => length) ? parts.flat() : thingsIn(clause, names, takesAnyWord)
}

function thingsIn(clause: string, names: Names, takesAnyWord: boolean): Subject[] {
  const paidBy: Subject[] = []
  let rest = clause
  // Each one that is found leaves less to look through.
  for (let found = accountsIn(rest, names); found; found = accountsIn(rest, names)) {
    const left = blankOut(rest, [found])
    if (left === rest) break
    paidBy.push(found.subject)
    rest = left
  }
  const things = paidBy.length > 1 ? [] : namedThingsIn(rest, names, takesAnyWord)
  const [account] = paidBy
  return account && things.length ? things.map((thing) => both(account, thing)) : [...paidBy, ...things]
}

/** The accounts are found as they are for a record. */
function accountsIn(clause: string, { accounts }: Names) {
  const found = findAccounts(plainText(clause), accounts)
  // 工资卡 is no 工资, also where there is no such card.
  if (!found || (!found.accounts.length && !found.name.endsWith('卡'))) return undefined
  const { name, start, end } = found
  const [account, another] = found.accounts
  const selections = account ? found.accounts.map(({ id }) => ({ account_id: id })) : [{ keyword: name }]
  return { start, end, subject: { name: account && !another ? account.name : name, selections } }
}

const BETWEEN = ' · '

/** What was paid for one thing from one account. */
const both = (account: Subject, thing: Subject): Subject => ({
  name: account.name + BETWEEN + thing.name,
  selections: account.selections.flatMap((one) => thing.selections.map((other) => ({ ...one, ...other }))),
})

function namedThingsIn(clause: string, names: Names, takesAnyWord: boolean): Subject[] {
  const own = categoriesIn(clause, names)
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
  // 这个月吃了多少 and 最贵的一顿饭 name nothing but what was done.
  const isDeed = !word || /^(?:出去)?(?:[吃喝穿玩]+|一?[顿餐]?饭?)$/.test(word)
  if (isDeed) return meant.length ? meant : doneIn(clause, names)
  return [...meant, ...partWord(word).map((name) => wordSubject(name, names))]
}

const DEEDS: [deed: RegExp, category: string][] = [
  [/[吃喝顿餐饭]/, '餐饮'],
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
function categoriesIn(clause: string, names: Names): Subject[] {
  const rows = [...names.categories].sort((a, b) => b.name.length - a.name.length)
  let rest = clause.toLowerCase()
  return rows.flatMap(({ name }) => {
    if (name.length < 2 || !rest.includes(name.toLowerCase())) return []
    rest = rest.replaceAll(name.toLowerCase(), ' ')
    return categoryNamed(name, names)!
  })
}

const tagged = (name: string): Subject => ({ name: `#${name}`, selections: [{ tag: name }] })

/** What the book calls one of our categories. */
function meantBy(category: string, names: Names): Subject[] {
  const own = ownCategory(category, names.categories)
  if (!own) return []
  // Somebody may have booked 羽绒服 under 购物.
  const words = CLUES.filter((clue) => clue.category === category && clue.word.length > 1)
  const otherwise = { name: `${own.name}相关`, selections: words.map(({ word }) => ({ keyword: word })) }
  return [{ name: own.name, selections: [{ category_id: own.id }], otherwise }]
}

/** A word that records may have. Where none has it, it may be in the category to which it belongs. */
function wordSubject(name: string, { categories }: Names): Subject {
  // No longer word than 娃 is asked for, but 养娃 is known.
  const clue = name.length === 1 && CLUES.find(({ word }) => word.includes(name))
  const category = clue ? ownCategory(clue.category, categories) : findCategory(name, 'EXPENSE', categories)
  return {
    name,
    selections: wordsFor(name).map((keyword) => ({ keyword })),
    otherwise: category && { name: category.name, selections: [{ category_id: category.id }] },
  }
}

/** What a name means that was put in quotation marks. */
function known(name: string, names: Names): Subject | undefined {
  const [account, thing] = name.split(BETWEEN)
  if (thing) return both(known(account!, names)!, known(thing, names) ?? wordSubject(thing, names))
  return categoryNamed(name, names) ?? accountsIn(name, names)?.subject
}

function categoryNamed(name: string, { categories }: Names): Subject | undefined {
  const category = categories.find((row) => row.name.toLowerCase() === name.toLowerCase())
  if (!category) return undefined
  // Red packets are given and got, and only one of both has a category of that name.
  const selection = name === '红包' ? { keyword: name } : { category_id: category.id }
  return { name: category.name, selections: [selection] }
}
