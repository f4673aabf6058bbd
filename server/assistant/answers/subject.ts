import type { AccountRow, CategoryRow } from '@/ledger/types'
import { openJournal } from '../../books/journal'
import type { Asked } from '../figures/asked'
import type { Subject } from '../figures/look-up'
import { CATEGORY_WORDS } from '../reading/category-words'
import { MEASURE } from '../reading/measure-words'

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

/** What else stands in a question. What is left once it is gone is what the question is about. */
const COMMON_WORDS = `
  请 麻烦 帮我 帮忙 给我 告诉我 [我咱]们?家里? 家里 想知道 搜索 找一?下 看一?看 查一?查 查询 查 算一?算 可以 一下
  分析 统计 计算 列出 说明 对比 相比 比较 聚焦 核算 盈亏 利润 毛利 成本 去年同[月期] 同比 环比 同期
  收支 收入 支出 结余 花费 花销 开销 开支 消费 花在 (?<![鲜买送棉米])花(?![呗店束草])掉?了? 用掉?了? 存[下了]+ 攒[下了]* 赚了? 挣了? 亏了? (?<![外专小])卖了? 买了 喝了 吃了 去了 付了 交了
  多少 百分之 占了? 几[次笔天周个] 这么 那么 哪[些几]?一?[次笔天周个]? 什么时候 什么 啥 怎么样 怎样 怎么 为什么 如何 是不是 有没有 [买吃去看]过 多不多 多大 多久没? 太多 东西 早上 上午 中午 下午 晚上 一个?[月周天] 高不高 多吗 高吗
  总共 一共 合计 总计 总额 平均 日均 每个?[天日月周] 花得 得[多少] 最大 最高 最贵 最多 大额 大笔 主要 关键 集中 实际 具体 偏[高多] 各自 分别 各(?=花|多)
  分类 账户 支付(?!宝)方?式? 渠道 分布 情况 明细 记录 账目 账单 [查对]账 金额 块钱 元钱 钱 趋势 变化 原因 方面 时候 一?笔
  全年 整[年月] 上一?次 上回 最近一次 最近 以来 之前 去掉 (?:超过|大于|高于|多于)?\\d[\\d.]*[元块](?:以上|以下)?`
const COMMON = new RegExp(COMMON_WORDS.trim().split(/\s+/).join('|'), 'g')
const PARTICLE = '[的了吗呢吧啊呀在是有和与跟比于对把从到给用我你这那都还就也后时]+'
const PARTICLES = new RegExp(`^${PARTICLE}|${PARTICLE}$`, 'g')
/** Records rarely say more than the thing itself: 交房租 is looked for as 房租. */
const DEED = /^[买交付吃喝点看坐][了过的]?(?=..)/
const DONE = /(?<=..)[买吃喝点交]$/
/** Most single characters are left over from longer words. */
const SHORT_WORD = /^[猫狗车书药酒烟茶菜肉鱼饭油鞋包]$/
/** 一杯奶茶 is 奶茶. */
const PIECES = new RegExp(`^[一两几\\d]+${MEASURE}`)
const LONGEST_WORD = 12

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
  if (!/哪|各|分别/.test(clause)) return thingsIn(clause, names, takesAnyWord)
  const parts = clause.split(/[和跟与、]|还是/).map((part) => thingsIn(part, names, takesAnyWord))
  return parts.every(({ length }) => length) ? parts.flat() : thingsIn(clause, names, takesAnyWord)
}

function thingsIn(clause: string, names: Names, takesAnyWord: boolean): Subject[] {
  const own = namesIn(clause, names)
  if (own.length) return own

  const meant = CATEGORY_WORDS.find(([category, meaning]) => {
    const isKnown = names.categories.some((row) => row.name === category)
    return isKnown && meaning.split(' ').some((word) => clause.includes(word))
  })
  if (meant) return [named(meant[0], names)!]
  return takesAnyWord ? wordIn(clause) : []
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

function wordIn(clause: string): Subject[] {
  const words = clause.replace(COMMON, ' ').split(/[\s\p{P}]+/u)
  const [word] = words
    .map((part) => part.replace(PARTICLES, '').replace(PIECES, '').replace(DEED, '').replace(DONE, ''))
    .filter((part) => (part.length > 1 && /[^\d.]/.test(part)) || SHORT_WORD.test(part))
    .sort((a, b) => b.length - a.length)
  return word && word.length <= LONGEST_WORD ? [{ name: word, selection: { keyword: word } }] : []
}

const tagged = (name: string): Subject => ({ name: `#${name}`, selection: { tag: name } })

function named(name: string, { categories, accounts }: Names): Subject | undefined {
  const same = (row: { name: string }) => row.name.toLowerCase() === name.toLowerCase()
  const category = categories.find(same)
  if (category) return { name: category.name, selection: { category_id: category.id } }
  const account = accounts.find(same)
  return account && { name: account.name, selection: { account_id: account.id } }
}
