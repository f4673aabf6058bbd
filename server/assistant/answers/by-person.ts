import { listMembers } from '../../books/members'
import type { Asked } from '../figures/asked'
import { blankOut } from '../reading/places'
import { plainText } from '../reading/plain-text'
import { findPeriods } from './periods'
import { readNames } from './subject'

/** Grown-ups. What 儿子 cost is money spent on him, and records say so. */
const RELATIVES =
  '老?[爸妈]{1,2}|爷爷|奶奶|外[公婆]|姥[姥爷]|[公婆]{2}|老[公婆]|岳[父母]|丈母娘|[大二三四小]?[叔姑姨舅伯婶]{1,2}子?|[表堂大二三小]?[哥姐弟妹嫂]{1,2}子?|媳妇|太太|先生|丈夫|妻子|爱人|老伴|对象|[男女]朋友'

const SPENDS = '(?:自己|们|俩)?(?:[都也又]|[一总]共|大概)*(?:花(?!店)|用[了掉]|刷[了卡]|消费|支出|[挣赚]了)'

/** Whether a question is what somebody has spent: 妈妈这个月花了多少, and not 给妈妈花了多少. */
export function asksOfPerson({ database, book, message, today }: Asked): boolean {
  const text = plainText(message)
  const words = blankOut(text, findPeriods(text, today)).replace(/\s+/g, '')
  const members = listMembers(database, book.id).map(({ member_alias }) => plainText(member_alias))
  if (members.some((name) => words.startsWith(name) && BEGINS_SPENDING.test(words.slice(name.length))))
    return true
  const person = OF_RELATIVE.exec(words)?.[1]
  return Boolean(person) && !readNames({ database, book }).categories.some(({ name }) => name === person)
}

const BEGINS_SPENDING = new RegExp(`^${SPENDS}`)
const OF_RELATIVE = new RegExp(
  `^(?:那|请问)?(?:[我咱你他她]们?)?家?[和跟]?(?:(?:${RELATIVES})[和跟与、])?(${RELATIVES})${SPENDS}`,
)
