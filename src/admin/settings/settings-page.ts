import { h, type Component } from 'vue'
import { loadOnDemand, type Load } from '@/shell/lazy-screen'
import BackyardSettingsPanel from './BackyardSettingsPanel.vue'
import SettingsWaiting from './SettingsWaiting.vue'

/** A page of the settings: most operators never open one, so it is loaded when it is needed. */
export function settingsPage(load: Load<Component>): Component {
  const { screen } = loadOnDemand(load, {}, SettingsWaiting)
  return () => h(BackyardSettingsPanel, () => h(screen))
}
