/*
 * Reads a message by patterns alone: what is wished, whether it asks or tells, which details it
 * wants and whether it is about expenses or incomes. The functions keep no state and don't call
 * each other, so a caller may combine them freely. For a wish the order of the table decides,
 * while details are gathered from every row that fits.
 */
import type { CategoryRow } from '@/ledger/types'
import type { Detail } from '../figures/details'
import { asks } from '../reading/asks'
import { oneOf } from '../reading/one-of'

/** What is to be done with the book for a message. */
export type Wish = 'HELP' | 'TEMPLATE' | 'ADVICE' | 'CHECK_UP' | 'COMPARE' | 'ITEM' | 'SUM'

/** The first that fits counts. */
const WISHES: [Wish, RegExp][] = [
  [
    'TEMPLATE',
    oneOf`
      (?:如何|怎么|怎样).{0,6}记账 记账.{0,6}(?:模板|示例|例子) 填写模板
      ^(?:请?帮我|我要|我想)?记(?:账|一笔|一下)[。!！]?$`,
  ],
  [
    'CHECK_UP',
    oneOf`
      体检(?!.{0,4}(?:费|花|多少|钱)) 诊断 储蓄率 结余率 收支平衡 财务(?:健康|报告|状况|情况) 健康状况 月报(?!销|名) ^总结一下
      ^(?:(?:这|上)个?|本|\d{1,2})月份?(?:过得)?(?:怎么样|怎样|如何)`,
  ],
  ['ADVICE', oneOf`建议 省钱 [能以]省 节省 节约 怎么[省存攒] 省下 少花(?!了|多少)`],
  ['ITEM', oneOf`盈亏 核算 利润 毛利 成本 回本 [赚挣亏]了?(?:多少|钱)`],
  [
    'COMPARE',
    oneOf`
      对比 相比 比较 同比 环比 去年同 比去年 比上上?个?[月周] 月份?比(?!赛) 变化 为什么 原因 [涨降]了(?!没) (?<!多)[多少]花了多少
      [比和与跟](?:上上?个?[月周]|去年|前年).{0,4}(?:比|多|少|高|低|呢|怎么样) (?:月|周|年|天).{0,3}比.*[多少]花`,
  ],
  [
    'SUM',
    oneOf`
      多少(?![度岁人斤米个公]) 几[次笔杯顿回] 百分之 比例 占比 合计 累计 统计 平均 日均 分析 有没有 几号 多久 哪天 哪些 什么时候
      花 支出 收入 收支 消费 开销 开支 结余 进账 赚 挣 亏 攒 工资 钱 账单 账目 明细 流水 大额 支付方式 渠道
      最[大高贵多] 上一?次 上回 最近一次 [买吃喝玩花刷]了?(?:些|点)?(?:什么|啥) [买吃去看]过 交了没
      看看 搜索 查询 查一?下 找一?下 的?记录$ (?<!转)账$ ^#\S+$`,
  ],
  [
    'HELP',
    oneOf`
      ^(?:你|您|早上|中午|下午|晚上|大家)好 ^(?:hi|hello|嗨|在吗|早安|早$) 帮助 你是谁 怎么用
      (?:你|您|能|会|可以)(?:都|还)?(?:能|会|可以)?(?:帮我)?(?:做|干|会)?(?:些|点)?(?:什么|啥|嘛)$`,
  ],
]

/** These are done elsewhere in the application, whatever they have to do with records. */
const OTHER_WORK = /^(?!.*(?:花|多少)).*(?:导出|导入|邀请|备份|同步|密码|换皮肤)/

/**
 * 导出账单 gives undefined although 账单 would fit SUM, but 备份花了多少 asks for a sum and goes on to WISHES.
 * Undefined also means that no row fits.
 */
export const readWish = (message: string): Wish | undefined =>
  OTHER_WORK.test(message) ? undefined : WISHES.find(([, words]) => words.test(message))?.[0]

/**
 * The last pattern is bound to the end of the message, so isQuestion trims it first.
 */
const WANTS_TO_KNOW = oneOf`有没有 几号 几[次笔杯顿回] ^(?:请|麻烦|帮我)*(?:查|搜|找一?下) [吗呢没?？]\s*[?？。]?$`

/** It wants to know something, whatever it is. */
export const isQuestion = (message: string) => asks(message) || WANTS_TO_KNOW.test(message.trim())

/** Of a message that ends in 了 tells something: 发工资了. */
export const tells = (message: string) => /了[。!！~]*$/.test(message.trim()) && !asks(message)

const DETAILS: [Detail, RegExp][] = [
  [
    'CATEGORIES',
    oneOf`分类 花[在到]?(?:哪(?!几?[天次周个])|什么) 去哪 哪些方面 构成 结构 来源 排[名行] 分析 收支`,
  ],
  ['SHARE', oneOf`占了?多少 占比 比例 百分之`],
  ['ACCOUNTS', oneOf`账户 哪张卡 支付方式 支付渠道 渠道`],
  [
    'LARGEST',
    oneOf`
      (?<!去掉|除去|扣除|不算)(?:最[大高贵]|最.{1,5}笔) 前[一二三四五六七八九十\d]+[大名] 大额 大笔 明细 哪些 哪几笔 哪一?笔
      什么(?!时候) 啥(?!时候) 列出 列一下 账单?$`,
  ],
  [
    'LATEST',
    oneOf`上一?次 上回 最近一次 多久 ^(?!.*最[大高贵多]).*(?:什么|啥)时候 几号 [买吃去看]过(?!什么|啥|哪|最)`,
  ],
  ['WITHOUT_LARGEST', oneOf`(?:去掉|除去|扣除|不算)最[大高贵]`],
  ['AVERAGE', oneOf`日均 平均[每一][天日] 每天 (?<![近这])一天.{0,2}花`],
  ['EACH', oneOf`平均每[次笔顿杯] 每[次笔顿杯]平均`],
  ['MONTHS', oneOf`每个?月 哪个?月 各月 按月 月均 (?<![近这])一个月.{0,2}花(?!了)`],
  ['WEEKS', oneOf`哪一?[个几]?周 哪个?(?:星期|礼拜) 每个?(?:周|星期|礼拜)(?!末) (?<![近这])一周.{0,2}花`],
  ['DAYS', oneOf`哪一?[几些]?天 最[多高]的一?[天日] 哪一?日 最[大高贵多].*什么时候`],
]

/** What the question wants to know beside the sum. */
export function readDetails(message: string): Detail[] {
  const details = DETAILS.filter(([, words]) => words.test(message)).map(([detail]) => detail)
  // A question for the last time wants one record and nothing else: 上次买了什么 fits LARGEST by its 什么,
  // too, and that is dropped here.
  if (details.includes('LATEST')) return ['LATEST']
  // 去掉最大的日均多少 fits both AVERAGE and WITHOUT_LARGEST, and only the latter is kept.
  return details.includes('WITHOUT_LARGEST') ? details.filter((detail) => detail !== 'AVERAGE') : details
}

/**
 * For red packets the verb tells the direction: 发了多少红包 is spent, but 红包给我 is not.
 */
const SPENT = oneOf`
  支出 花 消费 开销 开支 买 吃 喝 付了 交了 刷了 扣了 [发包送]了?(?:多少|几个|出去)?.{0,2}红包 红包.{0,4}[发包送给](?!我)`
/**
 * 工资卡 is an account and no income, so 工资卡花了多少 remains a question about expenses.
 */
const EARNED = oneOf`
  收入 进账 赚 挣 工资(?!卡) 奖金 收到 收了 [抢领]了?(?:多少|几个)?.{0,2}红包 红包.{0,4}[抢领收]`

/** Expenses or incomes, if the question is about one of them. */
export function readType(message: string): CategoryRow['type'] | undefined {
  // The two are equal when both fit, as in 工资花了多少, or neither, as in 红包一共多少. Then the type stays
  // open.
  if (/收支|结余/.test(message) || SPENT.test(message) === EARNED.test(message)) return undefined
  return SPENT.test(message) ? 'EXPENSE' : 'INCOME'
}
