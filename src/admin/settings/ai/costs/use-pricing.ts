/*
 * Reads the pricing rules into an editable form and sends the form back as a whole. After a save
 * the form is loaded again, so it shows what the server holds.
 */
import { DEFAULT_AI_PRICING_RULES } from '@/ledger/assistant/pricing'
import { ask } from '@/link/requests/ask'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { useSettingsForm } from '../../use-settings-form'

/** What the household reckons that tokens cost. */
export function usePricing() {
  const asked = useAnswer(() => ask('GET /api/v1/admin/ai/pricing-rules', {}, '获取计费规则失败'))
  const { form: editingPricingRules, load } = useSettingsForm(asked, ({ rules }) => ({ ...rules }))
  const { busy: savingPricingRules, attempt } = useDeed({ icon: '⚠️' })

  async function save() {
    // The form must have been loaded: before that its value may be missing.
    const sent = { body: editingPricingRules.value! }
    await ask('POST /api/v1/admin/ai/pricing-rules', sent, '更新阶梯计费规则失败')
    // Not awaited, so the reload does not wait until the message is closed.
    void showAppAlert('DeepSeek-Flash 官方阶梯费率规则已成功保存并实时生效！', '保存成功', '✅')
    await load()
  }

  return {
    pricingRulesData: asked.answer,
    editingPricingRules,
    failure: asked.failure,
    load,
    savingPricingRules,
    handleSavePricingRules: () => attempt('错误', save, '保存计费规则失败'),
    // Only the form changes until it is saved. The copy keeps typing from altering the defaults.
    resetPricingRules: () => (editingPricingRules.value = { ...DEFAULT_AI_PRICING_RULES }),
  }
}
