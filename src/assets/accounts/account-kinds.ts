/*
 * Lists the kinds of account that can be set up, each with its label, icon, stored type and
 * suggested names. It is plain data.
 */
import { CreditCard, Gem, HandCoins, Landmark, Smartphone, type LucideIcon } from '@lucide/vue'

export interface AccountKind {
  /** The account's `group_type`. */
  id: 'DEBIT' | 'VIRTUAL' | 'RECEIVABLE' | 'CUSTOM' | 'CREDIT'
  label: string
  icon: LucideIcon
  /** The account's `type`. */
  type: string
  /** Names to pick, each with its subtitle. Where there are none, a bank is picked. */
  presets: [name: string, subtitle: string][]
}

/**
 * The two ids for cards differ from their types, DEBIT with DEBIT_CARD and CREDIT with
 * CREDIT_CARD, while the other three use one word for both. These two also have no presets, so
 * their names come from a bank.
 */
export const ACCOUNT_KINDS: AccountKind[] = [
  { id: 'DEBIT', label: '银行卡', icon: Landmark, type: 'DEBIT_CARD', presets: [] },
  {
    id: 'VIRTUAL',
    label: '虚拟账户',
    icon: Smartphone,
    type: 'VIRTUAL',
    presets: [
      ['支付宝', '余额宝/零钱'],
      ['微信', '微信零钱'],
      ['京东', '小金库/钱包'],
      ['云闪付', '数字钱包'],
      ['美团', '美团钱包'],
    ],
  },
  {
    id: 'RECEIVABLE',
    label: '债权借出',
    icon: HandCoins,
    type: 'RECEIVABLE',
    presets: [
      ['借款', '借出款项'],
      ['房租押金', '应收押金'],
      ['预存款项', '预付存折'],
      ['应收垫付', '报销/垫付款'],
    ],
  },
  {
    id: 'CUSTOM',
    label: '自定义资产',
    icon: Gem,
    type: 'CUSTOM',
    presets: [
      ['港币', '现金'],
      ['美元', '现钞'],
      ['社保卡', '医保账户'],
      ['住房公积金', '公积金专户'],
      ['购物卡', '超市礼品卡'],
      ['养老金', '个人养老储备'],
    ],
  },
  { id: 'CREDIT', label: '信用卡/负债', icon: CreditCard, type: 'CREDIT_CARD', presets: [] },
]
