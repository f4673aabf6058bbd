import { activeTab, closeAllLayers, open, type LayerKey, type TabName } from '../navigation'
import { beginRecord } from '../record-entry'

type Details = URLSearchParams

// A link shows its tab without a step in the history: back leads to where one was.
const tab = (name: TabName) => () => (activeTab.value = name)
const layer = (name: LayerKey) => () => (open[name] = true)

const keypad = (details: Details) =>
  beginRecord({
    type: details.get('type') === 'INCOME' ? 'INCOME' : 'EXPENSE',
    category: details.get('category') ?? '',
  })

/**
 * What links call our screens, as in `coinquill://budget`, `?modal=budget` or `?view=asset`: a row for each name. A
 * screen without a row opens by no link.
 */
const SCREENS: Record<string, (details: Details) => void> = {
  detail: tab('detail'),
  chart: tab('chart'),
  asset: tab('asset'),
  mine: tab('mine'),

  auth: layer('login'),
  budget: layer('budget'),
  login: layer('login'),
  open_budget: layer('budget'),
  scheduled: layer('plans'),

  add_bill: keypad,
  keypad,
  quick_record: keypad,
  record: keypad,
}

/** Clears the page and opens the screen. A name that nobody knows leaves everything as it is, and gives false. */
export function openScreen(name: string | null | undefined, details: Details = new URLSearchParams()) {
  if (!name || !Object.hasOwn(SCREENS, name)) return false
  closeAllLayers()
  SCREENS[name]!(details)
  return true
}
