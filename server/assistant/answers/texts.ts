import { currencyExponent } from '@/ledger/money'

// What the assistant says without looking into the book.

const ABILITIES = (amount: string) => [
  `- 记一笔：「昨天打车 ${amount}」`,
  '- 查花费：「这个月吃饭花了多少」',
  '- 看整月：「上个月财务体检」',
  '- 作对比：「本月和上月对比」',
]

const exampleAmount = (currency: string) => (currencyExponent(currency) ? '23.5' : '980')

export const greet = (currency: string) =>
  ['你好！我能帮你记账，也能回答账本里的数字。可以这样对我说：', ...ABILITIES(exampleAmount(currency))].join(
    '\n',
  )

export const notUnderstood = (currency: string) =>
  ['这句话我没有听懂。我能做的是：', ...ABILITIES(exampleAmount(currency))].join('\n')

/** How one records with a sentence. Nothing is recorded by reading it. */
export const recordTemplate = (currency: string) =>
  [
    '一句话里说清做了什么和金额就行，日期、账户可说可不说：',
    '- **【日期】【做了什么】【金额】，【账户】**',
    `- 例如：昨天打车 ${exampleAmount(currency)}，微信支付`,
    `- 几笔一起：早餐 ${currencyExponent(currency) ? '8，午餐 25' : '500，午餐 980'}`,
    '我会先给出草稿，你确认以后才会入账。',
  ].join('\n')
