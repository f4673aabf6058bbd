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
  /实付|应付|应收|需付|付款金额|支付金额|实际支付|个人(?:现金)?支付/,
  /合计|总计|总额|总金额|消费金额|共计|总价|^.计(?= )/,
  /微信|支付宝|银联|刷卡|云闪付/,
  /小计/,
]
const RECEIVED = /实收|收款/
const CHANGE = /找零|找赎/
const DISCOUNT = /优惠|折扣|立减|满减|减免|抵扣|折让/
const COUNT = /数量|件数|品数|总数/
const LABEL = new RegExp(
  [...TOTALS, RECEIVED, CHANGE, DISCOUNT, COUNT].map(({ source }) => source).join('|'),
  'g',
)

/** Between texts that stand far apart. */
const COLUMN = '  '

const END = new RegExp(
  `^[^\\p{L}]*(?:消费|商品|菜品|费用)?(?:${[...TOTALS, RECEIVED].map(({ source }) => source).join('|')})`,
  'u',
)

const NO_ITEM =
  /:|号 ?\d|电话|地址|日期|时间|单号|流水|收银|工号|桌|会员|积分|余额|卡号|品名|单价|金额|人数|谢|欢迎|支付|现金|发票|税/
const NO_MERCHANT =
  /欢迎|小票|收据|单据|票据|账单|结[账帐]单|消费单|客户联|存根|签购单|订单|取餐|外卖单|发票|收银|谢谢/
/** A receipt may also tell when the table was taken, or the room. */
const PAID_AT = /结[账帐]|支付时间|付款时间|交易时间|离店/
/** 3.50 x 2, with the last figure taken for a letter now and then. */
const HOW_MANY = /^[xX×*] ?\p{L}?$/u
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

/** Without the dirt behind an amount. */
const plainLine = (text: string) => text.replace(/(?<=\d)[^\p{L}\d)]+$/u, '')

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
  const [received, change] = [find(RECEIVED), find(CHANGE)]
  // Without change, what the shop received is what was paid.
  const paid = received && (!change || sizeOf(change) === 0) ? received : undefined
  return find(TOTALS[0]!) ?? paid ?? TOTALS.slice(1).map(find).find(Boolean)
}

/** Behind other items, what costs as much as all of them is the total, with a label that was not read. */
const isSame = (amount: AmountRead, total?: AmountRead) => amount.meanings[0] === total?.meanings[0]

const isDiscount = ({ meanings }: AmountRead) => meanings[0]! < 0
const sizeOf = ({ meanings }: AmountRead) => Math.abs(meanings[0]!)

/** Names with an amount at the end of their line, or alone on the next one. */
function itemsIn(texts: string[], currency: string) {
  const items: { raw_name: string; amount: AmountRead }[] = []
  let waiting = ''
  for (const text of texts) {
    const { name, figures } = splitLine(text)
    const amount = findAmounts(figures, currency).at(-1)
    const raw_name = name || waiting
    waiting = ''
    if (NO_ITEM.test(text) || readFullDate(text)) continue
    if (amount && raw_name && sizeOf(amount)) items.push({ raw_name, amount })
    else if (!figures) waiting = name
  }
  return items
}

/** 全麦面包 2 6.50 13.00: what is bought, and its figures. Numbers and codes before the name are none of either. */
function splitLine(text: string) {
  const figures = /(?:(?:^| )(?:[x*×¥Y@]? ?-?[\d,.]+元?))+$/.exec(text)?.[0] ?? ''
  const name = text
    .slice(0, text.length - figures.length)
    .split(COLUMN)
    .map((column) => column.replace(/^[\d\s.、*|]+(?=\D)/, '').trim())
    // What follows in other columns are figures that were not read.
    .find((column) => /\p{Script=Han}|\p{Letter}{2}/u.test(column) && !HOW_MANY.test(column))
  return { name: name ?? '', figures: figures.trim() }
}

function merchantIn(texts: string[]): string {
  const named = texts.map((text) => NAMED_MERCHANT.exec(text)?.[1]).find(Boolean)
  const title = texts
    .slice(0, 6)
    .find((text) => TITLE.test(text) && !NO_MERCHANT.test(text) && !/\d{4}|:/.test(text))
  return (named ?? title ?? '').replaceAll(COLUMN, ' ').trim().slice(0, 255)
}
