/*
 * Keeps the list of quick templates and books entries from them. Every edit goes through `change`,
 * which reads the stored list anew, edits it and stores the whole of it, while `templates` is a
 * live view of the same reading. Storing and booking are separate deeds, each with its own way to
 * tell a failure.
 */
import { entryMoney } from '@/ledger/money-text'
import {
  bookTemplate,
  storedTemplates,
  storeTemplates,
  type QuickTemplate,
} from '@/link/templates/quick-templates'
import { live } from '@/storage/live'
import { showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { secondTapIsOver } from '@/ui/second-tap'
import { useDeed } from '@/ui/use-deed'
import { DEFAULT_QUICK_TEMPLATES } from './default-templates'

/**
 * Only a missing list brings the examples. A list that the person has emptied is kept, since `??`
 * lets `[]` pass.
 */
const readTemplates = () => storedTemplates() ?? DEFAULT_QUICK_TEMPLATES

/** The templates of this device, and what can be done with them. */
export function useTemplates() {
  const templates = live(readTemplates)
  const storing = useDeed()
  const booking = useDeed({ icon: '⚠️' })

  /** Tells whether the change was stored. */
  const change = (edit: (list: QuickTemplate[]) => QuickTemplate[]) =>
    storing.attempt('保存失败', async () => storeTemplates(edit(readTemplates())))

  // The widget's link finds the examples, too.
  if (!storedTemplates()) void change((examples) => examples)

  /** A new one comes first. */
  const save = (edited: QuickTemplate) =>
    change((list) =>
      list.some(({ id }) => id === edited.id)
        ? list.map((template) => (template.id === edited.id ? edited : template))
        : [edited, ...list],
    )

  // The list is read after the answer, so a change made while the question stood open is not lost.
  async function remove({ id }: QuickTemplate) {
    const isSure = await showAppConfirm('确认删除此记账模板吗？', '删除模板', '🗑️')
    if (isSure) await change((list) => list.filter((template) => template.id !== id))
  }

  // The id at the end keeps two taps on one template apart from taps on two: the first pair books
  // once, the second twice.
  const record = (template: QuickTemplate) =>
    booking.attempt(
      '入账提示',
      async () => {
        const booked = await bookTemplate(template, '模板记账')
        showToast(`已通过【${template.name}】极速入账 ${entryMoney(booked)}！`)
        // The toast is up already. Waiting here keeps the deed under way a little longer, so that
        // the second half of a double tap does not book again.
        await secondTapIsOver()
      },
      '入账失败，请检查网络或配置',
      template.id,
    )

  return { templates, save, remove, record }
}
