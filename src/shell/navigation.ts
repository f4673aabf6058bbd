import { reactive, ref } from 'vue'
import { cancelDialog } from '@/ui/dialogs/dialogs'
import type * as layers from './layers'
import type * as tabs from './tabs'

export type TabName = keyof typeof tabs
export type LayerKey = keyof typeof layers

const LONGEST_HISTORY = 20

export const activeTab = ref<TabName>('detail')
export const tabHistory = ref<TabName[]>(['detail'])

/** Which layers are open: `open.budget = true` shows the budget page, over everything that is open already. */
export const open = reactive({} as Record<LayerKey, boolean>)

export function selectTab(tab: TabName) {
  if (tab === activeTab.value) return
  activeTab.value = tab
  tabHistory.value = [...tabHistory.value, tab].slice(-LONGEST_HISTORY)
}

export function returnToFormerTab() {
  tabHistory.value = tabHistory.value.slice(0, -1)
  activeTab.value = tabHistory.value.at(-1) ?? 'detail'
}

/** Clears the page down to its tab. The login stays: whoever must sign in has nowhere else to go. */
export function closeAllLayers() {
  for (const key of Object.keys(open) as LayerKey[]) if (key !== 'login') open[key] = false
  cancelDialog()
}
;(window as any).__open = open
