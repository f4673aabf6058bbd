import type { CategoryRow } from '@/ledger/types'

export type Purpose = CategoryRow['type'] | 'LOAN' | 'TRANSFER' | 'SENT' | 'INVESTMENT'

/** Money for a home or a car that the bank lent is a cost like others. */
const INSTALMENT = /(?:房|车)贷|按揭|月供/
const LOAN =
  /借[给出了入来到我款钱走]|[向跟找问]\S{1,6}借|还(?:给|钱|债|清|了?(?:小|老|他|她|我|贷款))|欠[款钱条我他她]/
const CARD_BILL =
  /还了?(?:\S{0,4}信用卡|\S{0,2}花呗|\S{0,2}白条|借呗|卡)|(?:信用卡|花呗|白条|借呗)还了|还款|应还/
const TRANSFER =
  /提现|取现|取了?(?:点|些|出)?(?:现金|钱)|转[到入出进存至回]|转(?:账|给)?(?:支付宝|微信|零钱|余额宝|银行卡|[招建工农中交]行)|提到|[行卡机]上?取|(?<!寄)存(?:钱|款|了|入|到|进|银行|定期|余额宝)|充[到进值]?(?:余额宝|零钱通)/
const INVESTMENT = /(?:买|申购|定投|加仓)了?(?:点|些)?(?:基金|股票|理财|国债|债券)|定投/
/** Money sent to someone can have paid for anything. */
const SENT = /转账|转给|转了|给(?!我)\S{1,8}转/

/** What others gave, in words that also say what one gives. */
const RECEIVED =
  /(?<!买\S{0,8})给了?我(?:[转发打包塞]|$|红包|钱|生活费|零花钱)|(?<!我)给的\S{0,3}红包|红包收|[抢领收]了?到?\S{0,3}红包|捡到|收了?\S{0,2}(?:礼金|礼钱|份子)|(?:礼金|礼钱|份子钱?)收/
/** Nobody earns interest on what he owes. */
const SPENT =
  /(?:保姆|阿姨|月嫂|员工|工人)\S{0,2}工资|(?:贷款?|花呗|借呗|白条|信用卡|分期)的?利息|[还付交]了?\S{0,2}利息|给(?!我)\S{0,8}(?:[发买交包付充寄]|红包)|[发包]了?个?\S{0,3}红包|付给|(?<![已公社外提])交(?:了|房租|水|电|学费|社保)|运费|邮费/
const EARNED =
  /工资(?!卡)|薪水|薪资|奖金|年终奖|[奖助]学金|绩效|收入|收到(?!快递|货)|收款|到账|[入进]账(?!前)|退款|退了|退回|退押金|(?<![待可能要需未])报销(?!$)|^(?:公司|单位|医保)?报销|费用?报销|(?:公司|单位|医保)报了|公积金提取|返现|利息|收益|分红|(?<![外专小拍热甩烧贩])卖(?![场家铺店点])|[赚挣]了?|中奖|稿费|外快|压岁钱|收租|收房租|租金收|转给?我|(?<!我)给的|退税|赢了|中了$/

/** 我想买个 3000 的手机, and 终于买了. */
const NOT_YET =
  /(?:(?<![理感梦])想|打算|准备|计划|考虑|要不要|该不该|目标|提醒我?).{0,9}[买花存交还]|差点|没舍得|[没不]买(?!到)/
const DONE_AFTER_ALL = /终于|已经|(?<!差点.*)[买花交还吃去到]了(?!没)/

/** Whether words tell of money that is still there. */
export const isNotSpent = (words: string) => NOT_YET.test(words) && !DONE_AFTER_ALL.test(words)

/** What the words say is done with the money, if they do. `isKnown` tells whether they have led to a category. */
export function readPurpose(words: string, isKnown: boolean): Purpose | undefined {
  const isInstalment = INSTALMENT.test(words)
  if (/手续费/.test(words)) return 'EXPENSE'
  if (!isInstalment && LOAN.test(words)) return 'LOAN'
  if (!isInstalment && CARD_BILL.test(words)) return 'TRANSFER'
  if (INVESTMENT.test(words)) return 'INVESTMENT'
  if (RECEIVED.test(words)) return 'INCOME'
  if (SPENT.test(words)) return 'EXPENSE'
  if (EARNED.test(words)) return 'INCOME'
  if (TRANSFER.test(words)) return 'TRANSFER'
  return SENT.test(words) && !isKnown ? 'SENT' : undefined
}
