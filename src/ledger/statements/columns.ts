import { fromSpreadsheetText } from '@/base/csv'
import { DIRECTIONS } from '../directions'

/** What the columns are called in our own exports, in those of payment apps, and in those of banks. */
const NAMES = {
  date: '日期 交易日期 交易日 交易时间 记账日期 记账日 入账日期 入账日',
  /** When the bank booked it, some days after it was paid. */
  posted: '记账日期 记账日 入账日期 入账日 银行记账日',
  time: '交易时间 记账时间 时间',
  /** Only people and our own exports call it so. */
  ownType: '收支类型',
  type: '收支类型 收/支 收支 收入/支出 收支标志 借贷标志 借贷方向 借/贷',
  // What was billed comes before what was paid: abroad that was other money.
  amount: '入账金额 记账金额 结算金额 金额 交易金额 发生额',
  income:
    '入账金额(收入) 记账金额(收入) 收入 收入金额 存入 存入金额 转入金额 贷方金额 贷方发生额 交易金额(收入)',
  expense:
    '入账金额(支出) 记账金额(支出) 支出 支出金额 支取 支取金额 取出金额 付出金额 转出金额 借方金额 借方发生额 交易金额(支出)',
  billedIn: '入账币种 记账币种 结算币种 入账货币 记账货币 结算货币',
  currency: '币种 币别 货币 交易币种 交易货币',
  balance: '余额 账户余额 本次余额 联机余额 交易后余额',
  category: '分类 交易分类',
  kind: '交易类型 类型 业务类型 交易名称 交易摘要 业务摘要 摘要',
  account: '账户 支付方式 收/付款方式',
  card: '本方账号 本方卡号 交易卡号 账号 卡号 卡号末四位 卡号后四位 卡末四位',
  state: '交易状态 当前状态 状态',
  reference: '交易订单号 交易单号 交易流水号 流水号 银行流水号 交易序号 凭证号',
  party: '对方户名 对方账户名 对方账户名称 对方名称 对方账号与户名 对手信息 交易对方',
  notes:
    '交易对方 对方户名 对方账户名 对方账户名称 对方名称 商户名称 商品 商品说明 交易说明 交易描述 交易详情 交易场所 交易地点 交易地点/附言 对方账号与户名 对手信息 备注 交易备注 附言 交易附言 用途 交易用途',
}

type Column = keyof typeof NAMES

/** Where the cells of each column stand, in the order of its names. */
export type Columns = Record<Column, number[]>

export function findColumns(header: string[]): Columns {
  const titles = header.map(plainTitle)
  const placesOf = (names: string) =>
    names
      .split(' ')
      .map((name) => titles.indexOf(name))
      .filter((place) => place >= 0)
  return Object.fromEntries(
    Object.entries(NAMES).map(([column, names]) => [column, placesOf(names)]),
  ) as Columns
}

/** The same for a file. People write 收入 and 支出 also below 类型, where banks say what kind of payment it was. */
export function columnsOf(header: string[], lines: string[][]): Columns {
  const columns = findColumns(header)
  if (columns.type.length) return columns
  const tellsDirection = (place: number) =>
    2 * lines.filter((cells) => DIRECTIONS.has(textAt([place], cells))).length > lines.length
  const type = columns.kind.filter(tellsDirection)
  return { ...columns, type, kind: columns.kind.filter((place) => !type.includes(place)) }
}

export const hasAmounts = ({ amount, income, expense }: Columns) =>
  [amount, income, expense].some(({ length }) => length)

/** Banks and payment apps write some lines about the file above its header. */
export const isHeader = (columns: Columns) => columns.date.length > 0 && hasAmounts(columns)

/** 交易金额 (人民币元) is 交易金额. */
const plainTitle = (cell: string) => cell.normalize('NFKC').replace(/\((?:人民币)?元?\)|人民币|\s/g, '')

/** What stands in these places. Payment apps write a slash where there is nothing to say. */
export const textsAt = (places: number[], cells: string[]) =>
  places
    .map((place) => cells[place]?.trim() ?? '')
    .filter((text) => text && text !== '/')
    .map(fromSpreadsheetText)

export const textAt = (places: number[], cells: string[]) => textsAt(places, cells)[0] ?? ''
