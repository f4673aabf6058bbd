import { computed, reactive, toRef, watch } from 'vue'
import { createAccount } from '@/link/metadata/edit-entry-metadata'
import { getCachedAccounts } from '@/link/metadata/entry-metadata'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { outlast } from '@/ui/outlast'
import { useDeed } from '@/ui/use-deed'
import { ACCOUNT_KINDS, type AccountKind } from './account-kinds'
import { freeName } from './free-name'

const EMPTY = { bank: '', name: '', sub_title: '', card_number: '', initial_balance: '' }

/** What is filled in stays for the next time, unless it was saved. */
export function useNewAccount() {
  const form = outlast('new account', () => reactive({ kind: 'DEBIT' as AccountKind['id'], ...EMPTY }))
  const kind = toRef(form, 'kind')
  const { busy, attempt } = useDeed()
  const chosen = computed(() => ACCOUNT_KINDS.find(({ id }) => id === kind.value)!)

  /** What is proposed for the bank, or the preset, that was picked. */
  const proposedName = () => {
    const card = { isCredit: kind.value === 'CREDIT', lastDigits: form.card_number.trim() }
    const taken = getCachedAccounts().map(({ name }) => name)
    return form.bank && freeName(form.bank, card, taken)
  }

  function pick(bank: string, subtitle: string) {
    Object.assign(form, { bank, sub_title: subtitle })
    form.name = proposedName()
  }

  // The proposal follows the card, unless the person has written another name.
  watch(proposedName, (name, former) => {
    if (name && form.name === former) form.name = name
  })

  /** People type what they owe. */
  function beginBalance() {
    const isTyped = /[^-]/.test(form.initial_balance)
    if (!isTyped) form.initial_balance = kind.value === 'CREDIT' ? '-' : ''
  }
  watch(kind, beginBalance)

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
          initial_balance: form.initial_balance.trim().replace(/^-?$/, '0'),
          icon: kind.value === 'CUSTOM' ? 'diamond' : 'wallet',
        })
        void showAppAlert(
          `账户【${name}】已保存到本机，可立即用于记账，联网后同步。资产总额仍以页面标注的快照为准。`,
          '本机已保存',
          '✅',
        )
        Object.assign(form, EMPTY)
        beginBalance()
      },
      '创建资产失败',
    )

  return { kind, chosen, form, saving: busy, pick, save }
}
