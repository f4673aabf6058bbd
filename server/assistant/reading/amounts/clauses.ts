import { oneOf } from '../one-of'

/** What parts two clauses. A blank doesn't, since it may stand on both sides of an amount. */
export const SEPARATOR = /(?:[,，;；。、！!？?\n+]|[：:](?! ?[¥\d]))+/

/** What employers keep, and insurances pay. */
const DEDUCTION = /(?:扣[了掉除]?(?:社保|个?税|公积金|五险一金)|医保(?:报销?|支?付|统筹)了?)/
const OWN_SHARE = /(?:到手价?|实发|自[费付]|自己[付出掏]了?|个人[付承]担?)/

/** Where these stand before an amount, it is the one that was paid, and the one said before is not. */
const IN_THE_END = oneOf`
  [哦噢啊呃额嗯]?不对 [说记写]?错了 实际 实付 (?:${DEDUCTION}\s*)?${OWN_SHARE} 最后 我(?:只|自己)?[付出掏摊]了?(?:一半)?
  (?:满|打\S{0,3})?[券折减]后 打完折 (?:[扣交]完?)?税后 扣完税 aa制?(?:下来|后)? 每人 人均 平摊 均摊`

/** Words around an amount that don't tell what it was for. */
const FILLING = oneOf`
  ${IN_THE_END} 花费?了? 用了? 付了? 出了? 消费 支出 支付 总共 一共 合计 总计 共计 加起来 共
  大概 大约 差不多 左右 应该 是 了 的 钱 元 块 我 只`

/** In 工资 8000，扣了社保 500，到手 7500 the second amount only explains the third. */
export const isDeducted = (before: string, after: string) =>
  new RegExp(`${DEDUCTION.source} ?$`).test(before) && new RegExp(`^[\\s,，]*${OWN_SHARE.source}`).test(after)

export const saysSomething = (text: string) => /\p{Script=Han}|[a-z]{2}/u.test(text)

/** Whether a stretch of text tells what something was for. */
export const tellsOf = (text: string) => saysSomething(text.replace(new RegExp(FILLING, 'gu'), ''))

/** Whether a stretch of text says nothing but that another amount was paid in the end. */
export const correctsAmount = (text: string) => IN_THE_END.test(text) && !tellsOf(text)

/** What has been said since the last pause. */
export const lastClause = (before: string) => before.split(SEPARATOR).at(-1)!
