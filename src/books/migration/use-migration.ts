/*
 * Keeps the choices for a migration and sends them once the person confirms. Kind selects which
 * pair of ids is in use and which entries are listed; isReady guards the sending. After success an
 * alert appears and the page closes, while a failure leaves it open with the choices intact.
 */
import { computed, reactive, ref } from 'vue'
import { fetchAccounts, fetchCategories } from '@/link/metadata/entry-metadata'
import { batchMigrateTransactions } from '@/link/records/migration'
import { live } from '@/storage/live'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { listEntries } from './entries'
import { firstDayOf, type Scope } from './scope'
import { TEXTS, type Kind, type Side } from './texts'

/** What goes over to what, and from when on. The page closes when it is done. */
export function useMigration(close: () => void) {
  const kind = ref<Kind>('category')
  const scope = ref<Scope>('ALL')
  /** The ids that were chosen. Each kind keeps its own. */
  const pairs = reactive({ category: { source: '', target: '' }, account: { source: '', target: '' } })
  // Hands out the reactive pair itself, not a copy, so writing to it in choose changes pairs.
  const pair = computed(() => pairs[kind.value])
  const entries = live(() => listEntries(kind.value))
  const { busy, attempt } = useDeed()

  const isReady = computed(() => {
    const { source, target } = pair.value
    // Both sides must be filled and different, for moving something onto itself makes no sense.
    return Boolean(source && target) && source !== target
  })

  function choose(side: Side, id: string) {
    pair.value[side] = id
    // With food to snacks chosen, taking snacks as the source empties the target.
    if (side === 'source' && pair.value.target === id) pair.value.target = ''
  }

  const entryOf = (side: Side) => entries.value.find(({ id }) => id === pair.value[side])
  const nameOf = (side: Side) => entryOf(side)?.name ?? TEXTS[kind.value][side].unnamed

  async function migrate() {
    const question = `确认将【${nameOf('source')}】下的历史流水全部平移至【${nameOf('target')}】吗？此操作将更新对应流水的归属。`
    // An incomplete pair ends here before any question is shown.
    if (!isReady.value || !(await showAppConfirm(question, '确认数据平移', '⇄'))) return
    await attempt('错误', send, '数据迁移失败')
  }

  async function send() {
    const { source, target } = pair.value
    const start_date = firstDayOf(scope.value)
    const { message } = await batchMigrateTransactions(
      kind.value === 'category'
        ? { source_category_id: source, target_category_id: target, start_date }
        : { source_account_id: source, target_account_id: target, start_date },
    )
    // Not awaited, so the page closes at once and the alert stays on its own.
    void showAppAlert(message || '数据平移成功！', '迁移完成', '✅')
    close()
  }

  useAnswer(() => Promise.all([fetchCategories(), fetchAccounts()]))

  return { kind, scope, entries, busy, isReady, entryOf, choose, migrate }
}
