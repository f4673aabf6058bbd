import { readFullDate } from '../moments'
import { findAmounts, type AmountRead } from '../amounts-read'
import type { Piece } from '../pieces'
import { proveAmounts } from './prove-amounts'

/** What a receipt says, as far as it could be read. Amounts are in the smallest unit. */
export interface ReceiptRead {
  merchant_name: string
  paid_total: number | null
  trans_date: string | null
  trans_time: string | null
  items: { raw_name: string; final_amount: number | null }[]
}

/** What tells of the amount that was paid, the surest first. */
const TOTALS = [
  /实付|付款金额|支付金额|实际支付|个人(?:现金|账户)?支|^.?付(?= )/,
  /应付|应收|需付/,
  /合计|总计|总额|总金额|消费金额|共计|总价|^.计(?= )/,
  /微信|支付宝|银联|刷卡|银行卡(?!号)|云闪付/,
  /小计|(?:^|交易)金额/,
]
/** 实 is often taken for 天. */
const RECEIVED = /[实天]收|收款/
/** 找零, whose second sign is often misread. */
const CHANGE = /找\p{Script=Han}/u
const DISCOUNT = /优惠|折扣|立减|满减|减免|抵扣|折让|统筹/
const COUNT = /数量|件数|品数|总数/
const LABEL = new RegExp(
  [...TOTALS, RECEIVED, CHANGE, DISCOUNT, COUNT].map(({ source }) => source).join('|'),
  'gu',
)

/** Between texts that stand far apart. */
const COLUMN = '  '

/** Behind some dirt at the edge. */
const END = new RegExp(
  `^.{0,4}(?:消费|商品|菜品|费用)?(?:${[...TOTALS, RECEIVED].map(({ source }) => source).join('|')}).*\\d`,
  'u',
)

const NO_ITEM =
  /:|号 ?\d|电话|地址|日期|时间|单号|流水|收银|工号|桌|会员|积分|余额|卡号|品名|单价|金额|人数|谢|欢迎|支付|现金|发票|税|原价|[元升]\)/
const NO_MERCHANT =
  /欢迎|小票|收据|单据|票据|账单|结[账帐]单|消费单|客户联|存根|签购单|订单|取餐|外卖单|发票|收银|谢谢/
/** A receipt may also tell when the table was taken, or the room. */
const PAID_AT = /结[账帐]|支付时间|付款时间|交易时间|离店/
/** 3.50 x 2, with the last figure taken for a letter now and then. */
const HOW_MANY = /^[xX×*] ?\p{L}?$/u
const HAN = /\p{Script=Han}/u
/** The edge of the paper is read as a few letters, too. */
const TITLE = /\p{Script=Han}{2}|[A-Z](?:[A-Z]{2}|[\p{L}'&]{3})/u
const NAMED_MERCHANT = /(?:商户名?称?|店名|门店|店铺)(?:名称)?: ?(\D.+)$/

export function readReceipt(lines: Piece[][], today: string, currency: string): ReceiptRead {
  const texts = lines.map((pieces) => plainLine(pieces.map(({ text }) => text).join(COLUMN)))
  const end = texts.findIndex((text) => END.test(text) && !COUNT.test(text))
  const bought = itemsIn(texts.slice(0, end < 0 ? undefined : end), currency)
  const labelled = end < 0 ? [] : texts.slice(end).flatMap((text) => labelsIn(text, currency))
  const total = totalIn(labelled)
  const items = bought.filter(({ amount }, index) => !isDiscount(amount) && !(index && isSame(amount, total)))
  const discount = [
    ...bought.map(({ amount }) => amount).filter(isDiscount),
    ...labelled.filter(({ label }) => DISCOUNT.test(label)).map(({ amount }) => amount),
  ].reduce((sum, amount) => sum + sizeOf(amount), 0)
  const hasPoints = texts.some((text) => /\d\.\d\d(?!\d)/.test(text))
  const proven = proveAmounts({ items: items.map(({ amount }) => amount), total, discount, hasPoints })
  const printed = [...texts.filter((text) => PAID_AT.test(text)), ...texts]
    .map((text) => readFullDate(text))
    .find((moment) => moment && moment.day <= today)
  return {
    merchant_name: merchantIn(texts),
    paid_total: proven.total,
    trans_date: printed?.day ?? null,
    trans_time: printed?.time ?? null,
    items: items.map(({ raw_name }, index) => ({ raw_name, final_amount: proven.items[index]! })),
  }
}

/** Without dirt, which is often taken for quotation marks, and without any behind an amount. */
const plainLine = (text: string) => text.replace(/[“”]/g, '').replace(/(?<=\d\??)[^\p{L}\d)?]+$/u, '')

interface Labelled {
  label: string
  amount: AmountRead
}

/** The last amount behind each label: 合计 3 件 81.87. */
function labelsIn(text: string, currency: string): Labelled[] {
  const labels = [...text.matchAll(LABEL)]
  return labels.flatMap(({ 0: label, index }, place) => {
    const amount = findAmounts(text.slice(index, labels[place + 1]?.index), currency).at(-1)
    return amount ? [{ label, amount }] : []
  })
}

function totalIn(labelled: Labelled[]): AmountRead | undefined {
  const find = (pattern: RegExp) => labelled.filter(({ label }) => pattern.test(label)).at(-1)?.amount
  const [paid, ...totals] = TOTALS.map(find)
  const total = totals.find(Boolean)
  const [received, change] = [find(RECEIVED), find(CHANGE)]
  // With change, it is told what was handed over.
  if (!change || !sizeOf(change)) {
    if (paid) return paid
    if (received && (!total || sizeOf(received) <= sizeOf(total))) return received
  }
  return total && isFinal(total, labelled) ? total : undefined
}

/** What is taken off behind the total leaves another one, which was not read, unless the same amount was paid. */
function isFinal(total: AmountRead, labelled: Labelled[]): boolean {
  const behind = labelled.slice(labelled.findIndex(({ amount }) => amount === total))
  const isReduced = behind.some(({ label, amount }) => DISCOUNT.test(label) && sizeOf(amount))
  return !isReduced || labelled.filter(({ amount }) => isSame(amount, total)).length > 1
}

/** Behind other items, what costs as much as all of them is the total, with a label that was not read. */
const isSame = (amount: AmountRead, total?: AmountRead) => amount.meanings[0] === total?.meanings[0]

const isDiscount = ({ meanings }: AmountRead) => meanings[0]! < 0
const sizeOf = ({ meanings }: AmountRead) => Math.abs(meanings[0]!)

/** Names with an amount at the end of their line, or alone on the next one. A price may have lost its name. */
function itemsIn(texts: string[], currency: string) {
  const items: { raw_name: string; amount: AmountRead }[] = []
  let waiting = ''
  for (const text of texts) {
    const { name, figures } = splitLine(text)
    const amount = findAmounts(figures, currency).at(-1)
    const raw_name = (name.length > 1 && name) || waiting || name
    waiting = ''
    if (NO_ITEM.test(text) || readFullDate(text)) continue
    const isPrice = raw_name || /\d\.\d\d(?!\d)/.test(figures)
    if (amount && isPrice && sizeOf(amount)) items.push({ raw_name, amount })
    else if (!figures) waiting = name
  }
  return items
}

/** There is one way only to part them: with two for each blank, a long table would take for ever. */
const FIGURES = /(?:(?:^| {1,3})(?:[x*×¥Y#@]{1,2} ?)?-?[\d,.]+\??(?: ?元)?)+$/

/** 全麦面包 2 6.50 13.00: what is bought, and its figures. Numbers and codes before the name are none of either. */
function splitLine(text: string) {
  const figures = FIGURES.exec(text)?.[0] ?? ''
  const columns = text
    .slice(0, text.length - figures.length)
    .split(COLUMN)
    .map((column) => column.replace(/^(?:\p{L}{0,2} ?(?:。|(?=\d{6})))?[\d\s.。、*|]*(?=\D)/u, '').trim())
    .filter((column) => !HOW_MANY.test(column))
  // What follows in other columns are figures that were not read.
  const name =
    columns.find((column) => /\p{L}{2}/u.test(column)) ?? columns.find((column) => HAN.test(column))
  return { name: name ?? '', figures: figures.trim() }
}

function merchantIn(texts: string[]): string {
  const named = texts.map((text) => NAMED_MERCHANT.exec(text)?.[1]).find(Boolean)
  const title = texts
    .slice(0, 6)
    .find((text) => TITLE.test(text) && !NO_MERCHANT.test(text) && !/\d{4}|:/.test(text))
  return (named ?? title ?? '').replaceAll(COLUMN, ' ').trim().slice(0, 255)
}
