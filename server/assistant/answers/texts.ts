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

export const CANNOT_CHANGE = '已经入账的记录我不能修改或删除。请在「明细」里点开那一笔来改。'

/** Names a record that is there already, also where it says an amount: 昨天那笔打车应该是 30. */
const CHANGE =
  /(?:[那这上]一?|刚才的?)笔.{0,10}(?:应该|改|错|不对|删|去掉|不要)|改[成为到] ?[¥\d]|^(?:撤销|撤回|记错了)/

export const changesRecord = (message: string) => CHANGE.test(message)

/** What is done or seen on a page of its own. */
const ELSEWHERE: [words: RegExp, answer: string][] = [
  [/谁|每个人|各人/, '我还不会按人统计，只能按时间、分类、账户、标签或词语查。'],
  [
    /(?:删除?|去掉|修改|改成|改为|撤销|取消)(?!最).{0,8}(?:账|记录|那笔|这笔|一笔|流水)|(?:把|将).{1,16}(?:删|改)/,
    CANNOT_CHANGE,
  ],
  [/^(?:谢谢|多谢|感谢|好的|辛苦了|ok|嗯|行|不用了|没事了?)[\s你您啦了啊哦。!！~]*$/, '不客气，随时叫我。'],
  [/没花钱[了啊呀]?[。!！]?$/, '没花钱就不用记。'],
  [
    /\d ?[元块]?以[上下]|(?:超过|大于|高于|多于|不到|少于|低于) ?\d/,
    '我还不会按金额筛选。想找大额的，可以问「这个月最大的几笔支出」。',
  ],
  [
    /(?:怎么|如何|该|能|值得|推荐).{0,4}(?:理财|投资|赚钱|股票|基金)|(?:股票|基金).{0,4}(?:能买|可以买|推荐)/,
    '我不给投资建议，只回答账本里的数字。',
  ],
  [
    /汇率|换算|(?:美元|美金|日元|港币|欧元|英镑|韩元).{0,4}(?:多少|等于|换)/,
    '换算货币请用「更多」里的汇率换算器。',
  ],
  [/预算|还能花|超支|花超/, '预算的进度和调整请看「预算」页。'],
  [
    /欠(?:了|.{0,4}多少)|余额|存款|净资产|总资产|(?:还有|还剩|剩下)多少|(?:里|我|现在|一共|总共)有多少钱/,
    '账户里现在有多少钱，请看「资产」页。',
  ],
]

/** 1+1 is no record. */
const SUM = /等于|^[\d\s.]+[-+*×/][-\d\s.+*×/=?？]*$/

export const isArithmetic = (message: string) => SUM.test(message)

/** Someone corrects what they said before. The rules know only the present message. */
const CORRECTION =
  /^(?:不对|不是|错了|改[成为]|应该是|是|[\s,，])+(?:[¥\d.]+\s*[元块]?[\s,，]*(?:而?是|应该是))?[¥\d.]+\s*[元块]?[。!！]?$/

export const corrects = (message: string) => CORRECTION.test(message.trim())

export const SAY_AGAIN = '请把这一笔完整地再说一遍，例如「打车 30」，上面的草稿不用理会。'

export const findElsewhere = (message: string) => ELSEWHERE.find(([words]) => words.test(message))?.[1]
