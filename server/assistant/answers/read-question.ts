import type { CategoryRow } from '@/ledger/types'
import type { Detail } from '../figures/details'
import { asks } from '../reading/asks'

/** What is to be done with the book for a message. */
export type Wish = 'HELP' | 'TEMPLATE' | 'ADVICE' | 'CHECK_UP' | 'COMPARE' | 'ITEM' | 'SUM'

/** The first that fits counts. */
const WISHES: [Wish, RegExp][] = [
  [
    'TEMPLATE',
    /(?:如何|怎么|怎样).{0,6}记账|记账.{0,6}(?:模板|示例|例子)|填写模板|^(?:请?帮我|我要|我想)?记(?:账|一笔|一下)[。!！]?$/,
  ],
  [
    'CHECK_UP',
    /体检(?!.{0,4}(?:费|花|多少|钱))|诊断|财务健康|健康状况|财务报告|月报(?!销|名)|^(?:(?:这|上)个?|本|\d{1,2})月份?(?:过得)?(?:怎么样|怎样|如何)/,
  ],
  ['ADVICE', /建议|省钱|能省|节省|节约|怎么[省存攒]|省下|少花/],
  ['ITEM', /盈亏|核算|利润|毛利|成本|回本|[赚挣亏]了?(?:多少|钱)/],
  [
    'COMPARE',
    /对比|相比|比较|同比|去年同|环比|[比和与跟](?:上个?月|去年|前年|上周).{0,4}(?:比|多|少|高|低|呢|怎么样)|比去年|比上个?月|变化|为什么|原因|(?:月|周|年|天).{0,3}比.*[多少]花/,
  ],
  [
    'SUM',
    /多少(?![度岁人斤米个公])|花|支出|收入|收支|消费|开销|开支|结余|进账|赚|挣|工资|账单|账目|明细|流水|合计|统计|几[次笔杯顿回]|最[大高贵多]|百分之|哪些|攒|累计|大额|支付方式|渠道|分析|亏|上一?次|上回|最近一次|多久|日均|钱|[买吃花]了?(?:些|点)?(?:什么|啥)|账$|有没有|交了没|^#\S+$|哪天|什么时候|[买吃去看]过|看看|搜索|查询|找一?下|的?记录$/,
  ],
  [
    'HELP',
    /^(?:你|您|早上|中午|下午|晚上|大家)好|^(?:hi|hello|嗨|在吗|早安|早$)|帮助|你是谁|(?:你|您|能|会|可以)(?:都|还)?(?:能|会|可以)?(?:帮我)?(?:做|干|会)?(?:些|点)?(?:什么|啥|嘛)$|怎么用/i,
  ],
]

/** Of a message that ends like this one tells something: 发工资了. */
const TELLS = /了[。!！~]*$/

/** It wants to know something, whatever it is. */
export const isQuestion = (message: string) =>
  asks(message) || /有没有|几[次笔杯顿回]|[吗呢没?？]\s*[?？。]?$/.test(message.trim())

export const tells = (message: string) => TELLS.test(message.trim()) && !asks(message)

/** These are done elsewhere in the application, whatever they have to do with records. */
const OTHER_WORK = /^(?!.*(?:花|多少)).*(?:导出|导入|邀请|备份|同步|密码|换皮肤)/

export const readWish = (message: string): Wish | undefined =>
  OTHER_WORK.test(message) ? undefined : WISHES.find(([, words]) => words.test(message))?.[0]

const DETAILS: [Detail, RegExp][] = [
  ['CATEGORIES', /分类|花[在到]?(?:哪|什么)|哪些方面|占比|百分之|构成|结构|分析|收支/],
  ['ACCOUNTS', /账户|支付方式|支付渠道|渠道/],
  [
    'LARGEST',
    /(?<!去掉|除去|扣除|不算)(?:最[大高贵]|最.{1,5}笔)|大额|大笔|明细|哪些|哪几笔|哪一?笔|什么|啥|列出|列一下|账单?$/,
  ],
  ['LATEST', /上一?次|上回|最近一次|多久|[买吃去看]过(?!什么|啥|哪)/],
  ['WITHOUT_LARGEST', /(?:去掉|除去|扣除|不算)最[大高贵]/],
  ['AVERAGE', /日均|平均每[天日]|每[天日]平均|平均一天/],
  ['MONTHS', /每个?月|哪个?月|各月|按月/],
  ['WEEKS', /哪一?[个几]?周|哪个?(?:星期|礼拜)/],
  ['DAYS', /哪一?[几些]?天|最[多高]的一?[天日]|哪一?日|什么时候|几号/],
]

/** What the question wants to know beside the sum. */
export function readDetails(message: string): Detail[] {
  const details = DETAILS.filter(([, words]) => words.test(message)).map(([detail]) => detail)
  if (details.includes('LATEST')) return ['LATEST']
  return details.includes('WITHOUT_LARGEST') ? details.filter((detail) => detail !== 'AVERAGE') : details
}

/** Expenses or incomes, if the question is about one of them. */
export function readType(message: string): CategoryRow['type'] | undefined {
  if (/收支|结余/.test(message)) return undefined
  const spent = /支出|花|消费|开销|开支|买|吃|喝|付了|交了/.test(message)
  const earned = /收入|进账|赚|挣|工资|奖金|收到/.test(message)
  if (spent === earned) return undefined
  return spent ? 'EXPENSE' : 'INCOME'
}
