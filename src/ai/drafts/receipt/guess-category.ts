import { findCategory } from '@/ledger/matching/find-category'
import type { CategoryRow } from '@/ledger/types'
import type { ReceiptDraft } from '@/protocol/picture-drafts'

interface Family {
  name: string
  words: string
  /** The first whose words occur gives the tag. */
  tags: [words: string, tag: string][]
  otherwise: string
}

// prettier-ignore
const FAMILIES: Family[] = [
  { name: '医疗', words: '门诊 医院 挂号 医疗 药房 药店 体检 口腔 牙科 诊所 疫苗 卫生院 大药房 医保', tags: [['缴费 门诊', '门诊缴费'], ['挂号', '门诊挂号'], ['药', '买药'], ['体检', '体检'], ['口腔 牙', '口腔'], ['疫苗', '疫苗']], otherwise: '医疗' },
  { name: '餐饮', words: '餐 饭 火锅 面 咖啡 奶茶 小吃 吃 饿了么 美团外卖 麦当劳 肯德基 星巴克 茶 酒 烘焙 点心 快餐', tags: [['早餐 早点', '早餐'], ['午餐 中餐 便当', '午餐'], ['晚餐 宵夜 夜市', '晚餐'], ['外卖', '外卖'], ['咖啡 奶茶 茶', '下午茶']], otherwise: '餐饮' },
  { name: '购物', words: '超市 便利店 便利 商场 百货 购物 7-11 全家 罗森 京东 淘宝 天猫 拼多多 唯品会', tags: [['超市', '超市'], ['便利', '便利店']], otherwise: '日常购物' },
  { name: '交通', words: '地铁 公交 打车 滴滴 出行 加油 停车 高速 高铁 铁路 火车 机票 飞机', tags: [['地铁', '地铁'], ['打车 滴滴', '打车'], ['加油', '加油'], ['停车', '停车费']], otherwise: '交通出行' },
  { name: '日用', words: '话费 充值 电信 移动 联通 宽带 水费 电费 燃气 物业', tags: [['话费 电信 移动 联通', '电信'], ['水', '水费'], ['电', '电费']], otherwise: '生活缴费' },
]

/**
 * Guesses from the words of a receipt what it was for: a shop's name says more than what was bought there. Without a tag the
 * former one stays.
 */
export function guessReceiptCategory(
  { merchant_name, items }: Pick<ReceiptDraft, 'merchant_name' | 'items'>,
  expenses: CategoryRow[],
): { category?: CategoryRow; tag?: string } {
  const goods = items.map(({ raw_name }) => raw_name).join(' ')
  const text = `${merchant_name} ${goods}`
  const family = familyOf(merchant_name) ?? familyOf(goods)
  const tag = family && (family.tags.find(([list]) => hasAny(text, list))?.[1] ?? family.otherwise)
  const found = findCategory(merchant_name, 'EXPENSE', expenses) ?? findCategory(goods, 'EXPENSE', expenses)
  const ofFamily =
    family && expenses.find(({ name }) => name.includes(family.name) || family.name.includes(name))
  return { category: found ?? ofFamily ?? expenses[0], tag: tag ?? found?.name }
}

const familyOf = (text: string) => FAMILIES.find(({ words }) => hasAny(text, words))

const hasAny = (text: string, list: string) =>
  list.split(' ').some((word) => text.toLowerCase().includes(word))
