/*
 * Gives a live view of the stored settings and the ways to change them. Changes are saved first
 * and reach the view through storage, so a failed save leaves it as it was.
 */
import { live } from '@/storage/live'
import { showAppPrompt } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import type { AutomationSettings } from '../types'
import { loadAutoTrackingSettings, saveAutoTrackingSettings } from './capture-settings'

export type AutoTracking = ReturnType<typeof useAutoTracking>

/** What can be switched on and off. */
export type SettingsFlag = {
  /**
   * Fields that are not boolean, such as mode or min_amount, become never and vanish from the
   * union.
   */
  [Key in keyof AutomationSettings]: AutomationSettings[Key] extends boolean ? Key : never
}[keyof AutomationSettings]

/** The settings as they are stored: whoever changes one sees what came of it. */
export function useAutoTracking() {
  const settings = live(loadAutoTrackingSettings)

  const { attempt } = useDeed({ icon: '⚠️' })

  // Starts from freshly loaded settings, so that fields not named in the changes keep their stored
  // values.
  const change = (changes: Partial<AutomationSettings>) =>
    attempt('设置未保存', async () => saveAutoTrackingSettings({ ...loadAutoTrackingSettings(), ...changes }))

  const toggle = (flag: SettingsFlag) => change({ [flag]: !settings.value[flag] })

  async function addKeyword() {
    const question = '请输入要过滤免记的营销文本或商户名称（例如：积分兑换）：'
    const keyword = await showAppPrompt('添加黑名单关键词', question)
    if (keyword) await change({ blacklist_keywords: [...settings.value.blacklist_keywords, keyword] })
  }

  // Goes by position, so of two equal keywords only the chosen one is removed.
  const removeKeyword = (position: number) =>
    change({ blacklist_keywords: settings.value.blacklist_keywords.filter((_, index) => index !== position) })

  return { settings, change, toggle, addKeyword, removeKeyword }
}
