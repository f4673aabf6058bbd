import type { CategoryRow } from '@/ledger/types'
import { oneOf } from './one-of'

export type Purpose = CategoryRow['type'] | 'LOAN' | 'TRANSFER' | 'SENT' | 'INVESTMENT'

const HOME_HELP = '(?:保姆|阿姨|月嫂|钟点工|保洁|护工|师傅|司机|员工|工人)'
const PRESENT = '(?:红包|压岁钱)'
const ALLOWANCE = '(?:压岁钱|过年钱|见面礼|生活费|零花钱|零用钱)'
/** The last character of grandfather, aunt and brother. */
const RELATIVE = '[爷奶公婆姥叔婶伯姨姑舅哥姐弟妹嫂]'
const GIVER = `(?:[爸妈父母娘]|${RELATIVE}|老板|领导|公司|亲戚|朋友|同事|同学|客户|邻居|闺蜜|媳妇|对象)`
const CHILD = '(?:孩子|宝宝|娃|儿子|女儿|闺女)'
const FUNDS = '(?:基金|股票|理财|国债|债券)'
const SAVINGS = '(?:支付宝|微信|零钱|余额宝|银行卡|[招建工农中交]行)'

/** What is done with the money, by the words that tell it. The first line that fits counts. */
const PURPOSES: [Purpose, RegExp][] = [
  // Money for a home or a car that the bank lent is a cost like others.
  ['EXPENSE', oneOf`手续费 房贷 车贷 按揭 月供`],
  [
    'LOAN',
    oneOf`
      借[给出了入来到我款钱走] [向跟找问]\S{1,6}借
      还(?:给|钱|债|清|了?(?:小|老|他|她|我|贷款|朋友|同事|同学|亲戚)) ^借(?!书|阅|车) 欠(?!费|缴)
      [向跟找问]\S{1,6}贷 贷款(?:到|下来|批|放)`,
  ],
  // The bill of a card has what is booked already.
  [
    'TRANSFER',
    oneOf`
      还了?(?:\S{0,4}信用卡|\S{0,2}花呗|\S{0,2}白条|借呗|卡)
      (?:信用卡|花呗|白条|借呗)(?:还了|账单) 还款 应还 给${SAVINGS}充`,
  ],
  [
    'INVESTMENT',
    oneOf`(?:买|申购|定投|加仓)了?(?:点|些)?${FUNDS} 定投 赎回 卖了?(?:点|些|出)?${FUNDS}(?!.*[赚亏])`,
  ],
  // What others give, in words that also say what one gives.
  [
    'INCOME',
    oneOf`
      (?<!买\S{0,8})给了?我(?:[转发打包塞]|了?$|红包|钱|${ALLOWANCE})
      (?<!给\S{0,4})${GIVER}(?:[给塞]了?$|[给发包塞]了?(?:[个的]|我们?|咱们?)*(?:${PRESENT}|${ALLOWANCE}|礼金|钱$))
      (?<!给\S{0,4})${RELATIVE}(?:塞?给|塞)了?${CHILD}(?:$|\S{0,3}${PRESENT})
      (?<!我)给的\S{0,3}红包 红包收 [抢领收中]了?到?\S{0,3}红包 收了?\S{0,2}(?:礼金|礼钱|份子) (?:礼金|礼钱|份子钱?)收
      (?:公司|单位|老板)发(?!快递|货) 领了?到?(?:低保|补贴|奖金|工资) 公积金(?:提取|取) 取了?公积金
      [租房]客\S{0,4}[交付转给] 收小费 捡[到了] 签到\S{0,2}领`,
  ],
  [
    'EXPENSE',
    oneOf`
      ${HOME_HELP}\S{0,2}工资 (?:贷款?|花呗|借呗|白条|信用卡|分期)的?利息 [还付交]了?\S{0,2}利息
      给(?!我)\S{0,8}(?:[发买交包付充寄]|红包) 给了?(?![我的了])\S{1,8}${ALLOWANCE} [发包]了?个?\S{0,3}${PRESENT}
      付给 (?<![已公社外提])交(?:了|房租|水|电|学费|社保|养老) 运费 邮费 自[费付] 自己[付出掏] ^支出`,
  ],
  [
    'INCOME',
    oneOf`
      工资(?!卡) 薪水 薪资 奖金 [终度勤]奖 [奖助]学金 绩效 (?<!中介)提成 稿费 外快 退休金 养老金 津贴 (?<!用\S*)补[贴助]$ 税前 实发
      收入 收到(?!快递|货(?!款)) 收款 到账 [入进]账(?!前) 营业额 营收 转(?:给|了)*我 (?<!我)给的 压岁钱
      退款 退费 退了 退回 退货?$ 退押金 退税 返[现利了] 理赔 赔付 赔(?:给|了)*我 [商店卖]家赔
      (?<![待可能要需未])报销(?!$|不|没) ^(?:然后|又|还有)?(?:公司|单位|医保)?报销 费用?报销 (?:公司|单位|医保)报了
      利息 收益 分红 (?:股票|基金)涨了? [赚挣]了? 赢了 中奖 中了$ ^中$ 收租 收房租 租金收 出租(?!车|屋)\S*收
      (?<![外专小拍热甩烧贩])卖(?![场家铺店点]|\S{1,3}(?:大[妈爷叔姐]|阿姨|师傅|老板|小哥|的$))`,
  ],
  [
    'TRANSFER',
    oneOf`
      提现 取现 攒[了下钱] 取了?(?:点|些|出)?(?:现金|钱) 提到 [行卡机]上?取 充[到进值]?(?:余额宝|零钱通)
      转[到入出进存至回] 转(?:账|给)?到?${SAVINGS}
      (?<!寄)存(?:钱|款|了|入|到|进|银行|定期|余额宝)`,
  ],
  // Money sent to someone can have paid for anything.
  ['SENT', oneOf`转账 转给 转了 ^转$ 给(?!我)\S{1,8}转`],
]

/** What the words say is done with the money, if they do. `isKnown` tells whether they have led to a category. */
export function readPurpose(words: string, isKnown: boolean): Purpose | undefined {
  const purpose = PURPOSES.find(([, pattern]) => pattern.test(words))?.[0]
  return purpose === 'SENT' && isKnown ? undefined : purpose
}

/** 我想买个 3000 的手机, and 终于买了. */
const NOT_YET = oneOf`
  (?:(?<![理感梦])想|打算|准备|计划|考虑|要不要|该不该|目标|提醒我?).{0,9}[买花存交还]
  (?:[明后]天|下个?(?:周|月|星期).?)[要得](?![用穿带吃喝]) [号日]要[还交付] 还没[买交付] [没不]买(?!到) 没舍得 差点`
const DONE_AFTER_ALL = /终于|已经|(?<!差点.*)[买花交还吃去到]了(?!没)/

/** Whether words tell of money that is still there. */
export const isNotSpent = (words: string) => NOT_YET.test(words) && !DONE_AFTER_ALL.test(words)
