/*
 * Names insight notes by their kind. A kind missing from `KINDS` gets a general title, while its
 * label falls back to the raw kind.
 */
import type { InsightNote } from '@/protocol/insights'

const KINDS: Record<string, { label: string; title: string }> = {
  SPENDING_CHANGE: { label: '波动', title: '支出变动分析' },
  CASH_FLOW: { label: '收支', title: '收支流转汇总' },
  CATEGORY_SPENDING: { label: '类目', title: '分类支出分析' },
}

/** For a note that has no title of its own. */
export function insightTitle({ kind, metrics }: InsightNote): string {
  if (kind === 'CATEGORY_SPENDING' && metrics?.category_name) return `${metrics.category_name}支出分析`
  return KINDS[kind]?.title ?? '财务建议'
}

export const insightKindLabel = (kind: string) => KINDS[kind]?.label ?? kind
