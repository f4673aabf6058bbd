import { oneOf } from '../reading/one-of'

export const CANNOT_CHANGE = '已经入账的记录我不能修改或删除。请在「明细」里点开那一笔来改。'

/** 1+1 is no record, but 18*2 was paid for two. */
export const isArithmetic = (message: string) =>
  /等于|^[\d\s.]+(?:[-+/][-\d\s.+*×/]*|[*×][-\d\s.+*×/]*[=?？])[=?？]*$/.test(message)

const AMOUNT = String.raw`[¥\d.]+\s*[元块]?`

/** What names an amount, but tells of a record that is there already, or of a draft. */
const NO_RECORD: [words: RegExp, answer: string][] = [
  [
    oneOf`^(?:不对|不是|错了|改[成为]|应该是|是|[\s,，])+(?:${AMOUNT}[\s,，]*(?:而?是|应该是))?${AMOUNT}[。!！]?$`,
    '请把这一笔完整地再说一遍，例如「打车 30」，上面的草稿不用理会。',
  ],
  [
    oneOf`(?:[那这上]一?|刚才的?)笔.{0,10}(?:应该|改|错|不对|删|去掉|不要) 改[成为到]\s?[¥\d] ^(?:撤销|撤回|记错了)`,
    CANNOT_CHANGE,
  ],
]

export const NOT_BY_PERSON = '我还不会按人统计，只能按时间、分类、账户、标签或词语查。'

/** What the book's figures don't answer, and where it is seen or done. The first line that fits counts. */
const ELSEWHERE: [words: RegExp, answer: string][] = [
  [oneOf`谁 每个人 各人`, NOT_BY_PERSON],
  [
    oneOf`
      (?:删除?|去掉|修改|改成|改为|撤销|取消)(?!最).{0,8}(?:账|记录|那笔|这笔|一笔|流水)
      (?:把|将).{1,16}(?:删|改)`,
    CANNOT_CHANGE,
  ],
  [
    oneOf`^(?:谢谢|多谢|感谢|好的|辛苦了|ok|嗯|行|不用了|没事了?|算了吧?|不记了|先不记)[\s你您啦了啊哦。!！~]*$`,
    '不客气，随时叫我。',
  ],
  [oneOf`没花钱[了啊呀]?[。!！]?$`, '没花钱就不用记。'],
  [
    oneOf`\d\s?[元块]?以[上下] (?:超过|大于|高于|多于|不到|少于|低于)\s?\d (?<!哪个?月.*)最(?:少|低|便宜|小)`,
    '我还不会按金额筛选，只会找最大的，例如「这个月最大的几笔支出」。',
  ],
  [
    oneOf`(?:除了|除去|不算|不含|扣除|去掉)(?!最).*(?:花|支出|多少) 除.+外`,
    '我还不会去掉一部分再算。可以分别问总数和那一部分，例如「这个月房租多少」。',
  ],
  [
    oneOf`[\d一二三四五六七八九十][月日号][以之]前.*(?:多少|花|支出|收入)`,
    '从哪天算起？可以这样问：「上个月1号到15号花了多少」。',
  ],
  [
    oneOf`
      (?:最近|最后|刚才|刚刚)的?[一两三四五六七八九十几\d]+[笔条](?:账|支出|收入|记录)?(?:是什么|是啥)?[?？]?$
      (?:刚才|刚刚)记[的了]是?什么`,
    '刚记下的账，请看「明细」页。',
  ],
  [
    oneOf`(?:会|要|(?<!还)能)(?:花|存|攒)多少 (?<!一)下个?(?:月|周|星期|季度) 明年 预计 预测`,
    '我只能算已经记下的账，不会预测以后的花费。',
  ],
  [
    oneOf`
      (?:怎么|如何|该|能|值得|推荐).{0,4}(?:理财|投资|赚钱|股票|基金)
      (?:股票|基金).{0,4}(?:能买|可以买|推荐)`,
    '我不给投资建议，只回答账本里的数字。',
  ],
  [
    oneOf`汇率 换算 (?:美元|美金|日元|港币|欧元|英镑|韩元).{0,4}(?:多少|等于|换)`,
    '换算货币请用「更多」里的汇率换算器。',
  ],
  [oneOf`预算 还能花 超支 花超`, '预算的进度和调整请看「预算」页。'],
  [
    oneOf`
      欠(?:了|.{0,4}多少) 余额 存款 净资产 总资产 资产(?:有|是|现在)?多少 (?:还有|还剩|剩下)多少
      (?:里|我|现在|一共|总共)有多少钱`,
    '账户里现在有多少钱，请看「资产」页。',
  ],
]

const findIn = (answers: [words: RegExp, answer: string][]) => (message: string) =>
  answers.find(([words]) => words.test(message.trim()))?.[1]

export const findCorrected = findIn(NO_RECORD)
export const findElsewhere = findIn(ELSEWHERE)
