import { sentenceOf } from '@/base/failure'
import { fetchAutomationStats } from '@/link/figures/automation-stats'
import { live } from '@/storage/live'
import { showAppAlert, showAppPrompt } from '@/ui/dialogs/dialogs'
import { useRequest } from '@/ui/use-request'
import type { AutomationSettings } from '../types'
import { getAutoRecordCount, setAutoRecordCount } from './auto-record-count'
import { loadAutoTrackingSettings, saveAutoTrackingSettings } from './automation-settings'

export type AutoTracking = ReturnType<typeof useAutoTracking>

/** What can be switched on and off. */
export type SettingsFlag = {
  [Key in keyof AutomationSettings]: AutomationSettings[Key] extends boolean ? Key : never
}[keyof AutomationSettings]

/** The settings as they are stored: whoever changes one sees what came of it. */
export function useAutoTracking(onUpdate: () => void) {
  const settings = live(loadAutoTrackingSettings)
  const count = live(getAutoRecordCount)

  const { ask } = useRequest()
  void ask(async (current) => {
    const { auto_count } = await current(fetchAutomationStats())
    if (typeof auto_count === 'number') setAutoRecordCount(auto_count)
  })

  function change(changes: Partial<AutomationSettings>) {
    try {
      saveAutoTrackingSettings({ ...loadAutoTrackingSettings(), ...changes })
      onUpdate()
    } catch (error) {
      void showAppAlert(sentenceOf(error), '设置未保存', '⚠️')
    }
  }

  const toggle = (flag: SettingsFlag) => change({ [flag]: !settings.value[flag] })

  async function addKeyword() {
    const question = '请输入要过滤免记的营销文本或商户名称（例如：积分兑换）：'
    const keyword = await showAppPrompt('添加黑名单关键词', question)
    if (keyword) change({ blacklist_keywords: [...settings.value.blacklist_keywords, keyword] })
  }

  const removeKeyword = (position: number) =>
    change({ blacklist_keywords: settings.value.blacklist_keywords.filter((_, index) => index !== position) })

  return { settings, count, change, toggle, addKeyword, removeKeyword }
}
