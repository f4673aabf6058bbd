/*
 * Edits how many points one yuan buys and the profit margin that belongs to it. Typing in either
 * field recomputes the other through `marginOf` or `pointsAt`, and a preset goes the same way as
 * typed points. Saving rounds both, refuses less than one point, and then loads the form again
 * from the shared statistics.
 */
import { AI_BASE_POINTS_PER_CNY, marginOf, pointsAt } from '@/ledger/assistant/pricing'
import { ask } from '@/link/requests/ask'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { useSettingsForm } from '../../use-settings-form'
import { useAiStats } from '../use-ai-stats'

export const AI_POINTS_RATE_PRESETS = [
  [2000, '2,000 点/元 (高价值)'],
  [5000, '5,000 点/元'],
  [AI_BASE_POINTS_PER_CNY, '10,000 点/元 (基准)'],
  [20_000, '20,000 点/元 (普惠)'],
] as const

/** What a point is worth. The number of points and the margin lead to each other, at every key. */
export function useRate() {
  const stats = useAiStats()
  const { form: editingAiRate, load } = useSettingsForm(stats, ({ points_per_cny, profit_margin_pct }) => ({
    points_per_cny,
    profit_margin_pct,
  }))
  const { busy: savingAiRate, attempt } = useDeed({ icon: '⚠️' })

  function onPointsPerCnyInput() {
    const rate = editingAiRate.value!
    // Where no margin can be worked out from what is typed so far, the old one stays.
    rate.profit_margin_pct = marginOf(Number(rate.points_per_cny)) ?? rate.profit_margin_pct
  }

  function onProfitMarginInput() {
    const rate = editingAiRate.value!
    rate.points_per_cny = pointsAt(Number(rate.profit_margin_pct)) ?? rate.points_per_cny
  }

  function setPointsPreset(points: number) {
    editingAiRate.value!.points_per_cny = points
    // Setting the field in code fires no input event, so the margin has to be brought along here.
    onPointsPerCnyInput()
  }

  async function handleSaveAiRateConfig() {
    const { points_per_cny, profit_margin_pct } = editingAiRate.value!
    // Points become whole and the margin keeps one decimal: 12.34 becomes 123.4, then 123, then
    // 12.3.
    const body = {
      points_per_cny: Math.round(Number(points_per_cny)),
      profit_margin_pct: Math.round(Number(profit_margin_pct) * 10) / 10,
    }
    // Written as a negation so that NaN is refused too: NaN < 1 would be false and let it through.
    // 0.4 points round to 0 and are refused as well.
    if (!(body.points_per_cny >= 1)) return showAppAlert('每元对应点数不能小于 1 点', '提示', '⚠️')
    const save = async () => {
      await ask('POST /api/v1/admin/ai/rate-config', { body }, '更新 AI 计费配置失败')
      void showAppAlert('AI 计费规则保存成功！', '保存成功', '✅')
      await load()
    }
    await attempt('错误', save, '保存计费规则失败')
  }

  return {
    editingAiRate,
    failure: stats.failure,
    load,
    savingAiRate,
    onPointsPerCnyInput,
    onProfitMarginInput,
    setPointsPreset,
    handleSaveAiRateConfig,
  }
}
