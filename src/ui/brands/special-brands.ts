import {
  Banknote,
  CreditCard,
  HandCoins,
  House,
  KeyRound,
  PiggyBank,
  ReceiptText,
  ShieldPlus,
  ShoppingBag,
  TreePalm,
  type LucideIcon,
} from '@lucide/vue'

/** Id, name, short name and colour, what stands on the tile, and the words in an account's name that speak of it. */
export type SpecialBrandRow = readonly [
  id: string,
  name: string,
  shortName: string,
  colour: string,
  sign: string | LucideIcon,
  words: readonly string[],
]

/** In the order in which they are looked for. Latin words are in lower case. */
export const SPECIAL_BRANDS: readonly SpecialBrandRow[] = [
  ['wechat', '微信支付', '微信', '#07C160', '微', ['微信', 'wxpay', 'wechat']],
  ['alipay', '支付宝', '支付宝', '#1677FF', '宝', ['支付宝', 'ali', '花呗', '余额宝']],
  ['jd', '京东支付', '京东', '#E1251B', '京', ['京东', '白条', 'jdpay']],
  ['cash', '现金', '现金', '#10B981', Banknote, ['现金', '零钱', '钱包现钞']],
  ['quickpass', '云闪付', '云闪付', '#E60012', '云', ['云闪付', 'quickpass']],
  ['meituan', '美团', '美团', '#FFD100', '美', ['美团', 'meituan']],
  ['loan', '借款', '借款', '#3B82F6', HandCoins, ['借款', '出借', '借出', '债权']],
  ['rent_deposit', '房租押金', '押金', '#EA580C', KeyRound, ['房租', '押金']],
  ['prepay', '预存款项', '预存', '#10B981', PiggyBank, ['预存', '存折']],
  ['reimbursement', '应收垫付', '垫付', '#0284C7', ReceiptText, ['垫付', '报销']],
  ['hkd', '港币', '港币', '#BE185D', '港', ['港币', 'hkd']],
  ['usd', '美元', '美元', '#15803D', '$', ['美元', 'usd']],
  ['social_security', '社保卡', '社保', '#0284C7', ShieldPlus, ['社保', '医保']],
  ['housing_fund', '住房公积金', '公积金', '#EA580C', House, ['公积金']],
  ['shopping_card', '购物卡', '购物卡', '#6366F1', ShoppingBag, ['购物卡', '礼品卡', '超市卡']],
  ['pension', '养老金', '养老金', '#D97706', TreePalm, ['养老金', '退休金', '年金']],
]

/** Stands for every account that nothing else is known of. */
export const ANY_CARD: SpecialBrandRow = ['unionpay', '银联卡', '银行卡', '#0F4E8A', CreditCard, []]
