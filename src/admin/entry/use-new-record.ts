import { computed, ref } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { currencySign } from '@/ledger/money-text'
import { getCurrentBookCurrency } from '@/link/books/books'
import { getEntryMetadata } from '@/link/metadata/entry-metadata'
import { getCachedPreferences } from '@/link/preferences/preferences'
import { createTransaction } from '@/link/records/entries'
import { syncNow } from '@/link/sync/sync-engine'
import { uncategorised } from '@/record/keypad/record-draft'
import { offeredAccounts } from '@/ledger/offered-accounts'
import { loadChoices } from '@/record/pickers/use-choices'
import { live } from '@/storage/live'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { useEntry } from './use-entry'
import { useOpenBook } from './use-open-book'

/** One opening of the form. */
export function useNewRecord() {
  const { showCreateTxModal, newTxType, newTxAmount, newTxNotes, ...picked } = useEntry()
  const book = useOpenBook()
  const { busy, attempt } = useDeed()

  const today = formatLocalDate()
  const newTxDate = computed({
    get: () => picked.newTxDate.value || today,
    set: (day) => (picked.newTxDate.value = day),
  })

  const entryCatalogLoading = ref(true)
  void loadChoices().finally(() => (entryCatalogLoading.value = false))
  const known = live(getEntryMetadata)
  const availableCategories = computed(() => [
    ...known.value.categories.filter(({ type }) => type === newTxType.value),
    uncategorised(newTxType.value),
  ])
  const availableAccounts = live(() => offeredAccounts(known.value.accounts, getCachedPreferences()))
  const category = computed(() => chosenOf(availableCategories.value, picked.newTxCategoryId.value)!)
  const account = computed(() => chosenOf(availableAccounts.value, picked.newTxAccountId.value))

  async function handleSaveNewTransaction() {
    if (entryCatalogLoading.value) return
    if (!(Number(newTxAmount.value) > 0)) return showAppAlert('请输入正确的记账金额', '提示', '⚠️')
    await attempt('记账失败', async () => {
      await createTransaction({
        expected_book_id: book.value?.id,
        type: newTxType.value,
        amount: newTxAmount.value,
        trans_date: newTxDate.value,
        category_id: category.value.id || undefined,
        category_name: category.value.name,
        category_icon: category.value.icon_key,
        account_id: account.value?.id,
        account_name: account.value?.name,
        notes: newTxNotes.value.trim() || undefined,
      })
      const there = `您在前台打开的账本「${book.value?.name}」`
      showCreateTxModal.value = false
      newTxAmount.value = ''
      newTxNotes.value = ''
      // Nobody may open the console in this browser again.
      if (await syncNow()) void showAppAlert(`后台记账入账成功！已记入${there}。`, '记账成功', '🎉')
      else {
        const advice = '它还存在这个浏览器里，没有送到服务器。请先不要关闭后台，联网后会自动补传。'
        void showAppAlert(`这一笔已记入${there}。${advice}`, '尚未同步', '⏳')
      }
    })
  }

  return {
    showCreateTxModal,
    busy,
    newTxType,
    newTxAmount,
    newTxDate,
    newTxNotes,
    newTxCategoryId: computed({
      get: () => category.value.id,
      set: (id) => (picked.newTxCategoryId.value = id),
    }),
    newTxAccountId: computed({
      get: () => account.value?.id ?? '',
      set: (id) => (picked.newTxAccountId.value = id),
    }),
    availableCategories,
    availableAccounts,
    entryCatalogLoading,
    sign: live(() => currencySign(getCurrentBookCurrency())),
    handleSaveNewTransaction,
  }
}

/** What was picked, as long as it is offered, else the first. */
const chosenOf = <Row extends { id: string }>(offered: Row[], picked?: string): Row | undefined =>
  offered.find(({ id }) => id === picked) ?? offered[0]
