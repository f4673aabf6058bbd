import type { CategoryRow } from '@/ledger/types'
import type { Item } from './items'
import { oneOf } from './one-of'

/** Behind these, 花 is a flower and no verb. */
const FLOWER = '[买送鲜插米棉雪烟菊瑰束朵]'
const all = (words: RegExp) => new RegExp(words, 'giu')

/** What is said to the assistant, and not about the money. */
const TO_THE_ASSISTANT = all(oneOf`
  ^\s*(?:嘿|嗨|hey|hi)?[\s,，]*siri[\s,，]* 小[艺爱](?:小艺|同学)?[\s,，]* (?:麻烦|请)?帮我 (?:麻烦|请)(?=记|生成|创建)
  禾禾 记账 记一下 记一?笔 (?:生成|创建)?一?[笔个]?(?:记账)?草稿 (?:先不|先别)入账 入账前\S* ^\s*\d{1,2}[.、)](?=\s*[^\d\s])
  把(?=\s) 记[上下]来? [补漏]记了? 忘了?记 补一?笔 对[吗吧] 是吗 谢谢 好的 [哦噢]?不对 [说记写]错了`)

/** The record has a time for these, and the amount says how exact it is. */
const TOLD_ELSEWHERE = all(oneOf`
  凌晨 早上 上午 中午 下午(?!茶) 傍晚 (?<!一)晚上 夜里 大概 大约 左右 差不多 (?<!${FLOWER})花了?(?=\s)`)

/** What is left of a phrase whose amount is gone. */
const ALONE = /(?<=\s)[吧了啊呢呀整已](?=\s|$)/g
const MARKS = '[\\s,，.。;；:：、!！?？~/=-]'
const LEADING = oneOf`
  ${MARKS} (?:支出|收入)(?=${MARKS}) 花[费销]?了? 用了? 付(?:了|款)? 一共 总共 共(?![享同]) 其中 的 是
  然后 另外 还有 接着`
const TRAILING = oneOf`
  ${MARKS} 支出 收入 消费 (?<!${FLOWER})花了? (?<![家日费])用了? (?<![首到赔垫自])我?[实已]?付(?:了|款)? 我出了? 一共 总共 合计 总计 共
  (?<!打)的 是 和`
const EDGES = new RegExp(`^${LEADING.source}+|${TRAILING.source}+$`, 'gu')

/** A verb or a measure word, and what it is about: 发了 50 零花钱, 包了个 500 的红包. */
const BEGUN = /(?:(?<![花付用费])了|[的买充吃喝交发包送订换个张份顿双件条只把盒瓶箱]|给\S{1,6})$/
const ITS_OBJECT = /^(?![的退送又再还就才都是买去吃做看])\p{Script=Han}/u

/** The words of an item around its amount. A phrase that it parted is one again. */
export function withoutAmount({ start, end, amount }: Item, sentence: string): string {
  const [before, after] = [sentence.slice(start, amount.start), sentence.slice(amount.end, end)]
  if (/\p{Script=Han}$/u.test(before) && /^的\p{Script=Han}/u.test(after)) return before + after.slice(1)
  return BEGUN.test(before) && ITS_OBJECT.test(after) ? before + after : `${before} ${after}`
}

/** What is left to say of a record, once its amount, day and account are known. A category needs no saying twice. */
export function tidyNotes(words: string, category?: CategoryRow): string {
  const notes = words
    .replace(TO_THE_ASSISTANT, ' ')
    .replace(TOLD_ELSEWHERE, ' ')
    .replace(ALONE, ' ')
    .replace(/[(（]\s*[)）]/g, ' ')
    .replace(/[,，;；。、\s]+/g, ' ')
    .replace(EDGES, '')
    .trim()
  return notes === category?.name ? '' : notes
}

const PLACE = /在(\p{L}{2,10}?)里?(?:吃|喝|买|采购|消费|花|充|点了|加油|看|住|付)/u

export const merchantIn = (words: string) => PLACE.exec(words)?.[1]
