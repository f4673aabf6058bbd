/*
 * Runs the changes a person can make on the family page and holds the one form that may be open.
 * Changes to the current book pass through change, which takes the book id, runs the request under
 * attempt, closes the form, shows the message and then loads the page's figures again. Joining
 * takes a shorter way, because it needs no current book. Two watchers keep the open form in step
 * with the book, the month and the report.
 */
import { shallowRef, watch } from 'vue'
import { leaveFamilyBook } from '@/link/books/leaving'
import { joinFamilyBook, removeFamilyBookMember, updateFamilyBookMember } from '@/link/books/members'
import { settleBook } from '@/link/books/settlement'
import type { MemberPatch } from '@/protocol/members'
import type { SettlementTransfer, SettleRequest } from '@/protocol/settlement'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { useDeed } from '@/ui/use-deed'
import type { FamilyMember } from './member-texts'
import type { Family } from './use-family'

/** What is being filled in. */
export type FamilyForm =
  { kind: 'settle'; transfer: SettlementTransfer } | { kind: 'edit'; member: FamilyMember } | { kind: 'join' }

export type FamilyChanges = ReturnType<typeof useFamilyChanges>

/** What can be changed on the page: one form is open at a time, and one change is made at a time. */
export function useFamilyChanges({ book, month, report, load }: Family) {
  const form = shallowRef<FamilyForm>()
  const { busy, attempt } = useDeed()

  function open(wanted: FamilyForm) {
    form.value = wanted
  }

  function close() {
    form.value = undefined
  }

  // A transfer belongs to one month and a member to one book, so a form must not outlive either.
  watch([() => book.value?.id, month], close)

  // Others record and settle, too, and an answer may be lost: what is open changes under the form, or is gone.
  watch(report, (now) => {
    // Without a report there is nothing to compare with, so the form stays as it is.
    if (form.value?.kind !== 'settle' || !now) return
    // If A owed B 50 and now owes 20, the form goes on with 20; if the pair is gone, find gives
    // undefined and the form closes.
    const transfer = now.settlement_transfers.find(isBetweenSame(form.value.transfer))
    form.value = transfer && { kind: 'settle', transfer }
  })

  async function change(failed: string, deed: (bookId: string) => Promise<string>) {
    const id = book.value?.id
    if (!id) return
    await attempt(failed, async () => {
      const message = await deed(id)
      close()
      showToast(message)
    })
    // Runs after a failure as well, since the server may have made the change although its answer
    // was lost.
    load()
  }

  const switchParticipation = ({ user_id, name, is_settlement_participant: former }: FamilyMember) =>
    change('修改失败', async (id) => {
      await updateFamilyBookMember(id, user_id, { is_settlement_participant: former ? 0 : 1 })
      const now = former ? '免平摊 (如宝宝/老人/免均摊)' : '参与平摊'
      return `已将「${name}」设为${now}`
    })

  const edit = (member: FamilyMember, looks: MemberPatch) =>
    change('修改失败', async (id) => {
      await updateFamilyBookMember(id, member.user_id, looks)
      return '成员资料修改成功'
    })

  async function remove({ user_id, name, is_me }: FamilyMember) {
    const question: [message: string, title: string] = is_me
      ? [
          '确定退出当前协同账本吗？退出后您在该账本中历史记录的所有记账流水依然完整保留，绝不丢失。',
          '退出家庭协同账本',
        ]
      : [`确定移出家庭成员「${name}」吗？移出后该成员历史记账流水完全保留。`, `移出成员「${name}」`]
    if (!(await showAppConfirm(...question))) return
    await change('操作失败', async (id) => {
      const { message } = await (is_me ? leaveFamilyBook(id) : removeFamilyBookMember(id, user_id))
      return message
    })
  }

  const settle = (payment: Omit<SettleRequest, 'month'>) =>
    change('结清失败', async (id) => {
      const { message } = await settleBook(id, { month: month.value, ...payment })
      return message
    })

  const join = (code: string, alias: string, emoji: string) =>
    attempt('加入失败', async () => {
      // An empty alias is sent as undefined, not as an empty name.
      const { message } = await joinFamilyBook(code, alias || undefined, emoji)
      close()
      showToast(message)
    })

  return { form, busy, open, close, switchParticipation, edit, remove, settle, join }
}

/**
 * Compares both people and the direction but not the amount, so that a transfer is recognised
 * after its amount has changed.
 */
const isBetweenSame = (one: SettlementTransfer) => (other: SettlementTransfer) =>
  one.from_user_id === other.from_user_id && one.to_user_id === other.to_user_id
