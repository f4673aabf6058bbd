import { computed, reactive, ref, shallowReactive } from 'vue'
import { cancelDialog } from '@/ui/dialogs/dialogs'
import type * as layers from './layers'
import type { DetailsOf } from './screen-row'
import type * as tabs from './tabs'

export type TabName = keyof typeof tabs
export type LayerKey = keyof typeof layers

const LONGEST_HISTORY = 20

export const activeTab = ref<TabName>('detail')
export const tabHistory = ref<TabName[]>(['detail'])

/** Which layers are open. */
export const open = reactive({} as Record<LayerKey, boolean>)
/** What each layer was opened with. */
export const details = shallowReactive({} as Record<LayerKey, object>)
/** A page begins anew with each opening, also when it is open already. */
export const openings = reactive({} as Record<LayerKey, number>)

type Details<Key extends LayerKey> = DetailsOf<(typeof layers)[Key]>
type Opening<Given> = object extends Given ? [details?: Given] : [details: Given]

/** The layers that need no details. */
export type PlainLayer = { [Key in LayerKey]: object extends Details<Key> ? Key : never }[LayerKey]

/** Opens a screen over everything that is open already: `show('account', { accountId })`. */
export function show<Key extends LayerKey>(key: Key, ...[given]: Opening<Details<Key>>) {
  details[key] = given ?? {}
  openings[key] = (openings[key] ?? 0) + 1
  open[key] = true
}

export function selectTab(tab: TabName) {
  activeTab.value = tab
  if (tab !== tabHistory.value.at(-1)) tabHistory.value = [...tabHistory.value, tab].slice(-LONGEST_HISTORY)
}

/** The way back, the next tab last. A link shows a tab without a step of its own, and 明细 is where every way ends. */
export const formerTabs = computed<TabName[]>(() => {
  const tabs = tabHistory.value.slice(0, tabHistory.value.at(-1) === activeTab.value ? -1 : undefined)
  return tabs.length || activeTab.value === 'detail' ? tabs : ['detail']
})

export function returnToFormerTab() {
  tabHistory.value = formerTabs.value
  activeTab.value = tabHistory.value.at(-1) ?? 'detail'
}

/** Clears the page down to its tab. The login stays: whoever must sign in has nowhere else to go. */
export function closeAllLayers() {
  for (const key of Object.keys(open) as LayerKey[]) if (key !== 'login') open[key] = false
  cancelDialog()
}
