import { computed, reactive, toRef } from 'vue'
import { createAccount } from '@/link/metadata/edit-entry-metadata'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { outlast } from '@/ui/outlast'
import { useDeed } from '@/ui/use-deed'
import { ACCOUNT_KINDS, type AccountKind } from './account-kinds'

const EMPTY = { name: '', sub_title: '', card_number: '', initial_balance: '' }

/** What is filled in stays for the next time, unless it was saved. */
export function useNewAccount() {
  const form = outlast('new account', () => reactive({ kind: 'DEBIT' as AccountKind['id'], ...EMPTY }))
  const kind = toRef(form, 'kind')
  const { busy, attempt } = useDeed()
  const chosen = computed(() => ACCOUNT_KINDS.find(({ id }) => id === kind.value)!)

  /** Tells whether it was saved. */
  const save = () =>
    attempt(
      '错误',
      async () => {
        const name = form.name.trim()
        await createAccount({
          name,
          group_type: kind.value,
          type: chosen.value.type,
          sub_title: form.sub_title.trim() || undefined,
          card_number: form.card_number.trim() || undefined,
          initial_balance: form.initial_balance.trim() || '0',
          icon: kind.value === 'CUSTOM' ? 'diamond' : 'wallet',
        })
        void showAppAlert(
          `账户【${name}】已保存到本机，可立即用于记账，联网后同步。资产总额仍以页面标注的快照为准。`,
          '本机已保存',
          '✅',
        )
        Object.assign(form, EMPTY)
      },
      '创建资产失败',
    )

  return { kind, chosen, form, saving: busy, save }
}
