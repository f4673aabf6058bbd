import { computed, ref } from 'vue'
import { Failure } from '@/base/failure'
import { formatMinorUnits, parseBalanceMinor } from '@/ledger/money'
import { listAccountsWithBalance } from '@/link/assets/account-figures'
import { getCurrentBookCurrency } from '@/link/books/books'
import { createTransfer } from '@/link/records/entries'
import { captureIdentity, isIdentityCurrent } from '@/storage/identity'
import { live } from '@/storage/live'
import { useDeed } from '@/ui/use-deed'

/** A transfer that is being filled in, for the book that was open when it began. */
export function useTransfer() {
  const identity = captureIdentity()
  const currency = getCurrentBookCurrency()
  const accounts = live(listAccountsWithBalance)

  const fromId = ref('')
  const toId = ref('')
  const amount = ref('')
  const remark = ref('')
  const { busy, failure, attempt } = useDeed({ inPlace: true })

  const find = (id: string) => accounts.value.find((account) => account.id === id)
  const from = computed(() => find(fromId.value))
  const to = computed(() => find(toId.value))
  /** All that there is to move. */
  const whole = computed(() => {
    const balance = from.value?.current_balance ?? 0
    return balance > 0 ? formatMinorUnits(parseBalanceMinor(balance, currency), currency) : ''
  })

  function swap() {
    const former = fromId.value
    fromId.value = toId.value
    toId.value = former
  }

  /** Tells whether it was saved. */
  const save = () => attempt('转账失败', transfer, '未保存，请重试')

  async function transfer() {
    if (!isIdentityCurrent(identity)) throw new Failure('账号或账本已切换，请关闭后重新发起转账')
    await createTransfer({
      from_account_id: fromId.value,
      to_account_id: toId.value,
      amount: amount.value,
      remark: remark.value,
    })
  }

  return {
    currency,
    accounts,
    fromId,
    toId,
    from,
    to,
    amount,
    remark,
    whole,
    saving: busy,
    error: failure,
    swap,
    save,
  }
}
