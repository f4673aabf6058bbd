/**
 * Holds the wording of the migration page for both kinds of move, between categories and between
 * accounts. Kind and Side are the keys, so the page looks a text up by what is moved and which end
 * is meant instead of branching.
 */
export type Kind = 'category' | 'account'
export type Side = 'source' | 'target'

interface SideTexts {
  label: string
  /** While nothing is chosen. */
  icon: string
  /**
   * Shown in place of a name as long as this side is empty.
   */
  nothing: string
  action: string
  /** Over the list from which one chooses. */
  heading: string
  /** Stands for a name that is gone. */
  unnamed: string
}

/**
 * Both sides are required through the Record, so a kind without its source or target texts does
 * not compile.
 */
interface KindTexts extends Record<Side, SideTexts> {
  title: string
  explanation: string
  icon: string
  nothingToChoose: string
}

/**
 * A further Kind needs an entry here before the code compiles.
 */
export const TEXTS: Record<Kind, KindTexts> = {
  category: {
    title: '类别合并与分类迁移',
    explanation: '将原分类下的所有历史流水批量迁移至新分类。常用于类别重组、合并同类项或整理历史杂项。',
    icon: '📁',
    nothingToChoose: '无可选分类',
    source: {
      label: '1. 选择源分类 (被迁出)',
      icon: '📁',
      nothing: '请选择要迁出的旧分类...',
      action: '更换',
      heading: '选择要迁出的原分类',
      unnamed: '原分类',
    },
    target: {
      label: '2. 选择目标分类 (迁入至)',
      icon: '📥',
      nothing: '请选择接收数据的新分类...',
      action: '选择',
      heading: '选择接收数据的目标分类',
      unnamed: '目标分类',
    },
  },
  account: {
    title: '账户资产迁移与换卡平移',
    explanation: '将原扣款/收款账户下的历史流水转移至新账户，并自动刷新卡片收支分录，保持会计账目平衡。',
    icon: '💳',
    nothingToChoose: '无可选账户',
    source: {
      label: '1. 选择源账户 (被迁出)',
      icon: '💳',
      nothing: '请选择要平移的旧账户...',
      action: '更换',
      heading: '选择要平移的原账户',
      unnamed: '原账户',
    },
    target: {
      label: '2. 选择目标账户 (迁入至)',
      icon: '🏦',
      nothing: '请选择接收数据的新账户...',
      action: '选择',
      heading: '选择接收数据的目标账户',
      unnamed: '目标账户',
    },
  },
}
