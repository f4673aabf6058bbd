import { expect, test, vi } from 'vitest'
import { DEFAULT_AI_QUICK_CHIPS, fillTemplate } from '@/ledger/assistant/default-prompts'
import {
  ABILITY_EXAMPLES,
  FOLLOW_UP_EXAMPLES,
  GREETING_EXAMPLES,
  QUICK_PROMPTS,
  RECORD_EXAMPLES,
} from '@/ledger/assistant/examples'
import { aiPromptSuggestions } from '@/ledger/assistant/prompt-suggestions'
import type { SentenceDraft } from '@/protocol/assistant'
import { bookWith, type Line } from '../../testing/book-with'
import type { Answer } from '../figures/answer'
import { answerByRules } from './answer-by-rules'

const TODAY = '2027-03-17'

const LINES: Line[] = [
  ['2027-03-01', '工资', '+12000', '发工资'],
  ['2027-03-02', '餐饮', '268', '和爸妈吃火锅'],
  ['2027-03-03', '交通', '24', '打车'],
  ['2027-03-05', '餐饮', '25', '午饭'],
  ['2027-03-05', '购物', '1299', '衣柜', { tags: ['装修'], tag: '装修' }],
  ['2027-03-08', '交通', '45', '打车回家'],
  ['2027-03-09', '住房', '3500', '房租'],
  ['2027-03-11', '餐饮', '15', '奶茶'],
  // No expense, and no income either.
  ['2027-03-12', '', '5000', '', { type: 'TRANSFER', business_kind: 'TRANSFER_OUT' }],
  ['2027-03-12', '其他', '+900', '期初', { is_initial: 1 }],
  ['2027-02-01', '工资', '+12000', '发工资'],
  ['2027-02-05', '餐饮', '820', '年夜饭'],
  ['2026-12-01', '购物', '500', '烧烤摊进货'],
  ['2026-12-05', '其他', '+900', '烧烤摊营业款'],
  ['2027-01-05', '购物', '1000', '烧烤摊进货'],
  ['2026-03-09', '住房', '3000', '房租'],
]

const yuan = bookWith('CNY', LINES)
const yen = bookWith('JPY', LINES)
const ask = (message: string, { database, book } = yuan) =>
  answerByRules({ database, book, message, today: TODAY })

/** The answer on one line: its card, and what it says. */
const told = ({ card_type, content }: Answer) => `${card_type ?? ''} ${content.replaceAll('\n', ' ')}`

const VALUES = {
  current_month: '3',
  current_period: '2027-03',
  previous_period: '2027-02',
  last_year_period: '2026-03',
  latest_period: '2027-03',
  top_category: '餐饮',
  top_tag: '装修',
}

const REPORT = 'FINANCIAL_REPORT 2027年3月支出 **¥5,176.00**，收入 **¥12,000.00**，结余 **¥6,824.00**。'
const COMPARED = '| 支出 | ¥5,176.00 | ¥820.00 | 多 ¥4,356.00 |'

test.each([
  ...[REPORT, 'FINANCIAL_REPORT 2027年2月支出 **¥820.00**', REPORT, '【金额】'].map((answer, index) => [
    aiPromptSuggestions(new Date(2027, 2, 17))[index]!.prompt,
    answer,
  ]),
  ...[
    REPORT,
    '3月9日 房租 ¥3,500.00',
    COMPARED,
    REPORT,
    '「餐饮」支出 **¥308.00**（3 笔）',
    '「#装修」支出 **¥1,299.00**（1 笔）',
    '少花一成，就能省下 ¥129.90',
    '【金额】',
  ].map((answer, index) => [fillTemplate(DEFAULT_AI_QUICK_CHIPS[index]!.prompt, VALUES)!, answer]),
  ...[
    'TRANSACTION_DRAFT 3月16日',
    'TRANSACTION_DRAFT 3月17日',
    'TRANSACTION_DRAFT 3月17日',
    REPORT,
    '最近 30 天支出 **¥5,176.00**',
  ].map((answer, index) => [QUICK_PROMPTS[index]!.prompt, answer]),
  ...['TRANSACTION_DRAFT', 'TRANSACTION_DRAFT', 'TRANSACTION_DRAFT', REPORT].map((answer, index) => [
    GREETING_EXAMPLES[index]!,
    answer,
  ]),
  ...[COMPARED, '日均 **¥98.59**', '没有「#市二医院」的支出记录', 'TRANSACTION_DRAFT 3月17日'].map(
    (answer, index) => [ABILITY_EXAMPLES[index]!, answer],
  ),
  ...[COMPARED, '日均 **¥98.59**', '3月8日至3月14日 ¥3,560.00'].map((answer, index) => [
    FOLLOW_UP_EXAMPLES[index]!,
    answer,
  ]),
  ...[
    'TRANSACTION_DRAFTS 听到 2 笔，合计 ¥40.80',
    'TRANSACTION_DRAFTS 听到 2 笔，合计 ¥135.00',
    'TRANSACTION_DRAFT',
    'TRANSACTION_DRAFT',
    'TRANSACTION_DRAFT',
  ].map((answer, index) => [Object.values(RECORD_EXAMPLES)[index]!, answer]),
])('offered by a screen: %s', async (message, answer) => {
  expect(told(await ask(message!))).toContain(answer)
})

test.each([
  ['这个月吃饭花了多少', '2027年3月「餐饮」支出 **¥308.00**（3 笔）'],
  ['这个月打车花了多少', '「打车」支出 **¥69.00**（2 笔）'],
  ['上个月15号以前花了多少', '从哪天算起'],
  ['餐饮和交通各花了多少', '「交通」支出 **¥69.00**（2 笔）。'],
  ['3月份给爸妈花了多少', '「爸妈」支出 **¥268.00**（1 笔）'],
  ['4月花了多少', '2026年4月没有支出记录'],
  ['请分析 2026-04 的收支', '2026年4月没有收支记录。最近有记录的是2027年3月。'],
  ['上周花了多少', '上周支出 **¥3,560.00**（3 笔）'],
  ['全历史累计', '支出 **¥10,496.00**（11 笔），收入 **¥24,900.00**（3 笔）'],
  ['烧烤摊赚了多少', 'ITEM_PROFIT 全部记录「烧烤摊」亏损 **¥600.00**'],
  ['房租交了吗', '「房租」支出 **¥3,500.00**（1 笔）'],
  ['今年给了多少零花钱', '2027年没有「零花钱」的支出记录'],
  ['体检花了多少', '2027年3月没有「体检」的支出记录'],
  ['哪吒电影票 45', 'TRANSACTION_DRAFT'],
  ['计算器 35', 'TRANSACTION_DRAFT'],
  ['衣柜什么时候买的', '全部记录「衣柜」支出 **¥1,299.00**（1 笔）'],
  ['1+1等于几', '没有听懂'],
  ['这个月怎么样', REPORT],
  ['上个月有没有交房租', '2027年2月没有「房租」的收支记录'],
  ['借钱给小王', '借出、借入'],
  ['昨天打车', '没有听到金额'],
  ['不对，改成30', '再说一遍'],
  ['还信用卡', '转账'],
  ['把昨天打车那笔删掉', '不能修改或删除'],
  ['今天天气多少度', '没有听懂。我能做的是： - 记一笔：「昨天打车 23.5」'],
  ['给我讲个笑话', '没有听懂'],
  ['？', '没有听懂'],
  ['2027-03', REPORT],
  ['上个月比这个月多花多少', '2027年3月支出比2027年2月多 ¥4,356.00'],
  ['为什么这个月花这么多', COMPARED],
  ['二月和三月比怎么样', COMPARED],
  ['这个月喝了几杯奶茶', '「奶茶」支出 **¥15.00**（1 笔）'],
  ['房租交了没', '「房租」支出 **¥3,500.00**（1 笔）'],
  ['昨天买了啥', '3月16日没有支出记录'],
  ['钱都花哪去了', '- 住房 ¥3,500.00，占 67.6%'],
  ['吃饭和打车哪个花得多', '「餐饮」支出 **¥308.00**（3 笔）。 2027年3月「打车」支出 **¥69.00**'],
  ['年夜饭花了多少', '2027年3月没有「年夜饭」的支出记录。 全部记录「年夜饭」支出 **¥820.00**（1 笔）'],
  ['1000块以上的支出有哪些', '不会按金额筛选'],
  ['微信里有多少钱', '请看「资产」页'],
  ['昨天那笔打车应该是30', '不能修改或删除'],
  ['怎么理财', '不给投资建议'],
  ['上个月5号花了多少', '2月5日支出 **¥820.00**（1 笔）'],
  ['这个月和去年这个月比', REPORT],
  ['这个月打车比上个月多吗', '没法对比。2027年3月「打车」支出 **¥69.00**（2 笔）'],
  ['这个月打车比上个月多还是少', '没法对比。2027年3月「打车」支出 **¥69.00**（2 笔）'],
  ['二月比三月少花多少', '2027年3月支出比2027年2月多 ¥4,356.00'],
  ['这个月花得多不多', '2027年3月支出 **¥5,176.00**（7 笔）'],
  ['收入来源有哪些', '- 工资 ¥12,000.00，占 100%'],
  ['资产有多少', '请看「资产」页'],
  ['哪张卡用得最多', '- 微信 ¥5,176.00，占 100%'],
  ['拼多多买了什么', '没有「拼多多」的支出记录'],
  ['那顿火锅多少钱', '「火锅」支出 **¥268.00**（1 笔）'],
  ['这个月报销了多少', '没有「报销」的收支记录'],
  ['猫花了多少', '没有「猫」的支出记录'],
  ['房租一年多少钱', '2027年「房租」支出 **¥3,500.00**（1 笔）'],
  ['这个月餐饮', '「餐饮」支出 **¥308.00**（3 笔）'],
  ['吃饭和打车一共花了多少', '「打车」支出 **¥69.00**（2 笔）。 一共支出 **¥377.00**（5 笔）。'],
  ['这个月在打车上花了多少', '「打车」支出 **¥69.00**（2 笔）'],
  ['餐饮占比多少', '占总额 ¥5,176.00 的 6%'],
  ['上个月和这个月对比', '| | 3月 | 2月 | 变化 |'],
  ['工资比上个月多吗', '「工资」收入与2027年2月持平'],
  ['房租什么时候交的', '最近一次是2027年3月9日，¥3,500.00'],
  ['去年平均每月花多少', '平均每月 **¥291.67**，按 12 个整月计'],
  ['一天花多少钱', '日均 **¥304.47**，按 17 天计'],
  ['上个月收入多少花了多少', '2027年2月支出 **¥820.00**（1 笔），收入'],
  ['平均每次打车多少钱', '平均每笔 **¥34.50**'],
  ['发了多少红包', '没有「红包」的支出记录'],
  ['除了房租还花了多少', '不会去掉一部分'],
  ['下个月要花多少钱', '不会预测'],
  ['大于1000块的有几笔', '不会按金额筛选'],
  ['最后一笔是什么', '请看「明细」页'],
  ['这个月吃了多少', '2027年3月「餐饮」支出 **¥308.00**（3 笔）。'],
  ['上周比上上周多吗', '上周支出比上上周多 ¥1,944.00'],
  ['吃饭打车分别多少', '「打车」支出 **¥69.00**（2 笔）'],
  ['房租打车一共多少', '一共支出 **¥3,569.00**（3 笔）'],
])('%s', async (message, answer) => {
  expect(told(await ask(message))).toContain(answer)
})

test('what is dated ahead is no part of the average yet, as in the charts', async () => {
  const book = bookWith('CNY', [
    ['2027-03-10', '餐饮', '34'],
    ['2027-03-30', '住房', '3000'],
  ])
  const answer = told(await ask('这个月日均花多少', book))
  expect(answer).toContain('支出 **¥3,034.00**（2 笔）。 日均 **¥2.00**，按 17 天计')
})

test.each([
  [['这个月吃饭花了多少'], '那上个月呢', '2027年2月「餐饮」支出 **¥820.00**'],
  [['这个月吃饭花了多少', '上个月呢'], '去年三月呢？', '2026年3月没有「餐饮」的支出记录'],
  [['上个月花了多少', '打车 23.5', '谢谢'], '最大的一笔是什么', '- 2月5日 年夜饭 ¥820.00'],
  [['上个月工资多少'], '奖金呢', '2027年2月没有「奖金」'],
  [['这个月吃饭花了多少'], '和上个月比呢', '「餐饮」支出比2027年2月少 ¥512.00'],
  [['上个月吃饭花了多少'], '本月和上月对比', COMPARED],
  [['这个月吃饭花了多少'], '比上个月多吗', '「餐饮」支出比2027年2月少 ¥512.00'],
  [['上个月吃饭花了多少'], '平均每月花多少', '2027年支出 **¥6,996.00**'],
  [['上个月花了多少'], '打车呢 20', 'TRANSACTION_DRAFT 3月17日'],
  [['这个月房租多少'], '哪个分类花最多', '2027年3月支出 **¥5,176.00**（7 笔）'],
  [['这个月打车花了多少'], '最贵的一次呢', '- 3月8日 打车回家 ¥45.00'],
  [['帮我做一次本月财务体检'], '和去年同月对比一下', REPORT],
  [['看看上个月的财务健康'], '去掉最大一笔后，日均花多少', '2027年2月支出 **¥820.00**'],
  [['烧烤摊赚了多少'], '去年12月呢', 'ITEM_PROFIT 2026年12月「烧烤摊」盈利 **¥400.00**'],
  [['上个月花了多少'], '那就这样吧', '没有听懂'],
  [['上个月花了多少'], '然后呢', '没有听懂'],
  [[], '那上个月呢', 'FINANCIAL_REPORT 2027年2月支出'],
])('after %j, %s', async (before, message, answer) => {
  const { database, book } = yuan
  expect(told(await answerByRules({ database, book, message, today: TODAY }, before))).toContain(answer)
})

test.each([
  [['午饭'], '35', ['餐饮', '午饭', 35]],
  [['昨天打车', '23.5', '晚饭'], '40块', ['餐饮', '晚饭', 40]],
  [['买菜花了20多块'], '23', ['蔬菜', '买菜', 23]],
  [['这个月花了多少'], '35', ['其他', '', 35]],
])('after %j, %s says how much', async (before, message, record) => {
  const { card_data } = await answerByRules({ ...yuan, message, today: TODAY }, before)
  const { category_name, notes, amount } = card_data as SentenceDraft
  expect([category_name, notes, amount]).toEqual(record)
})

test('amounts bear the digits of the currency', async () => {
  expect(told(await ask('这个月吃饭花了多少', yen))).toContain('**¥308**')
  expect(told(await ask('给我讲个笑话', yen))).toContain('「昨天打车 980」')
})

test('every question on a card gets an answer', async () => {
  const cards = ['2027-03 财务体检', '2027-03 和去年同月对比', '烧烤摊赚了多少'].map((message) =>
    ask(message),
  )
  const questions = (await Promise.all(cards)).flatMap(({ card_data }) => {
    const { follow_ups = [], suggested_replies = [], monthly_breakdown = [], entity } = card_data as any
    return [
      ...follow_ups,
      ...suggested_replies,
      ...monthly_breakdown.map(({ month }: any) => `聚焦${month}【${entity}】核算`),
    ]
  })
  expect(questions.length).toBeGreaterThan(8)
  for (const question of questions) {
    expect(told(await ask(question)), question).toMatch(/¥\d/)
  }
})

test('what can not be reckoned is left out', async () => {
  const { card_data } = await ask('2026-03 和去年同月对比')
  expect(card_data).toMatchObject({ month: '2026-03', total_expense: 3000, total_income: 0 })
  for (const field of ['mode', 'health_score', 'savings_rate']) expect(card_data).not.toHaveProperty(field)

  const compared = await ask('2027-03 和去年同月对比')
  expect(compared.card_data).toMatchObject({
    mode: 'COMPARISON',
    expense_diff: 2176,
    expense_diff_pct: 72.5,
    income_diff: 12000,
    payment_methods: [{ name: '微信', amount: 5176, diff: 2176 }],
  })
  expect(compared.card_data).not.toHaveProperty('income_diff_pct')
})

test('the records are read once, however many things a question names', async () => {
  const asked = vi.spyOn(yuan.database, 'all')
  const { content } = await ask('2027年3月吃饭、打车、衣柜和房租分别花了多少')
  expect(content.split('\n')).toHaveLength(4)
  expect(asked.mock.calls.filter(([query]) => query.includes('trans_date BETWEEN'))).toHaveLength(1)
})
