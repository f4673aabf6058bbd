import { reactive, readonly, ref, watch } from 'vue'
import { cancelDialog } from '@/ui/dialogs/dialogs'

export type TabName = 'detail' | 'chart' | 'asset' | 'mine'
export type LayerKey = 'keypad' | 'budget' | 'plans' | 'review' | 'login'

const LONGEST_HISTORY = 20

export const activeTab = ref<TabName>('detail')
export const tabHistory = ref<TabName[]>(['detail'])

/** Which layers are open. A layer, once opened, stays mounted and keeps its state until `forgetLayer`. */
export const open = reactive<Record<LayerKey, boolean>>({
  keypad: false,
  budget: false,
  plans: false,
  review: false,
  login: false,
})

const opened = reactive(new Set<LayerKey>())
export const openedLayers = readonly(opened)

watch(
  open,
  () => {
    for (const key of keysOf(open)) if (open[key]) opened.add(key)
  },
  { flush: 'sync' },
)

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
  for (const key of keysOf(open)) if (key !== 'login') open[key] = false
  cancelDialog()
}

/** Loads a layer before anybody asks for it, so that it opens at once. */
export const prepareLayer = (key: LayerKey) => opened.add(key)

/** Unmounts a layer, so that its next opening loads it anew. */
export const forgetLayer = (key: LayerKey) => opened.delete(key)

const keysOf = <K extends string>(record: Record<K, unknown>) => Object.keys(record) as K[]
