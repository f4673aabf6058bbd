import { computed, ref } from 'vue'
import { deviceTime } from '@/ledger/calendar'
import { deleteHolding, fetchPortfolioSummary, refreshPortfolioQuotes } from '@/link/vault/portfolio'
import type { PortfolioHolding } from '@/protocol/vault'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** What is invested, as long as the screen that asks for it is there. A refusal locks the vault, which takes it away. */
export function useHoldings() {
  const refreshedAt = ref('')
  const { answer: summary, failure, again: load } = useAnswer(fetchPortfolioSummary)
  const quotes = useDeed()
  const { attempt } = useDeed()

  /** Where the values come from. */
  const source = computed(() => {
    if (!summary.value?.holdings.some(({ is_offline }) => !is_offline)) return '按录入净值核算'
    return refreshedAt.value ? `${refreshedAt.value} 实时行情已同步` : '收盘行情已核对'
  })

  async function refresh() {
    const isDone = await quotes.attempt('刷新行情失败', () => refreshPortfolioQuotes().then(load))
    if (isDone) refreshedAt.value = deviceTime().slice(0, 5)
  }

  /** Tells whether it was removed. */
  async function remove({ id, name }: PortfolioHolding): Promise<boolean> {
    const message = `确定清仓或移除标的【${name}】吗？`
    if (!(await showAppConfirm(message, '移除标的确认', '🗑️', '确定移除', '取消'))) return false
    return attempt('删除失败', () => deleteHolding(id), undefined, id)
  }

  return { summary, failure, source, refreshing: quotes.busy, load, refresh, remove }
}
