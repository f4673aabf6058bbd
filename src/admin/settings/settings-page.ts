import { h, type Component } from 'vue'
import { loadOnDemand, type Load } from '@/shell/lazy-screen'
import BackyardSettingsPanel from './BackyardSettingsPanel.vue'
import PageWaiting from '../PageWaiting.vue'

/** A page of the settings: most operators never open one, so it is loaded when it is needed. */
export function settingsPage(load: Load<Component>): Component {
  const { screen } = loadOnDemand(load, { name: '系统设置' }, PageWaiting)
  return () => h(BackyardSettingsPanel, () => h(screen))
}
