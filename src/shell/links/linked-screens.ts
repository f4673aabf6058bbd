import { getAssetsSummarySnapshot } from '@/link/assets/asset-views'
import { activeTab, closeAllLayers, show, type PlainLayer, type TabName } from '../navigation'
import { beginRecord } from '../record-entry'
import { resolveSettingsSection } from '../settings-sections'

type Details = URLSearchParams

const firstAccount = () => getAssetsSummarySnapshot()?.groups.find(({ items }) => items.length)?.items[0]?.id

// A link shows its tab without a step in the history: back leads to where one was.
const tab = (name: TabName) => () => (activeTab.value = name)
const layer = (name: PlainLayer) => () => show(name)
const ofMine = (name: PlainLayer) => () => {
  activeTab.value = 'mine'
  show(name)
}

const keypad = (details: Details) =>
  beginRecord({
    type: details.get('type') === 'INCOME' ? 'INCOME' : 'EXPENSE',
    category: details.get('category') ?? '',
  })

/**
 * What links call our screens, as in `coinquill://budget`, `?modal=budget` or `?view=asset`: a row for each name. A
 * screen without a row opens by no link. The pages of the settings have names of their own.
 */
const SCREENS: Record<string, (details: Details) => void> = {
  detail: tab('detail'),
  chart: tab('chart'),
  asset: tab('asset'),
  mine: tab('mine'),

  account_detail: (details) => {
    activeTab.value = 'asset'
    const accountId = details.get('account_id') || firstAccount()
    if (accountId) show('account', { accountId })
  },
  badges: ofMine('badges'),
  books: ofMine('books'),
  family_bill: ofMine('family'),
  export: ofMine('exportData'),
  invoice: ofMine('invoices'),
  invoices: ofMine('invoices'),

  about: layer('about'),
  account_settings: layer('accountSettings'),
  ai_chat: layer('aiChat'),
  auth: layer('login'),
  auto_tracking: layer('autoTracking'),
  automation: layer('autoTracking'),
  bill: layer('bill'),
  budget: layer('budget'),
  currency: layer('currency'),
  mortgage: layer('mortgage'),
  help: layer('help'),
  history: layer('versionHistory'),
  import: layer('importBills'),
  login: layer('login'),
  messages: layer('notifications'),
  notice: layer('notice'),
  notifications: layer('notifications'),
  open_budget: layer('budget'),
  openapi: layer('openApi'),
  pat: layer('openApi'),
  points: layer('points'),
  points_center: layer('points'),
  settings: layer('settings'),
  update: layer('appUpdate'),
  version_history: layer('versionHistory'),
  version_update: layer('appUpdate'),

  add_bill: keypad,
  keypad,
  quick_record: keypad,
  record: keypad,
}

export const beginsRecord = (name: string | null) => SCREENS[name ?? ''] === keypad

/** Clears the page and opens the screen. A name that nobody knows leaves everything as it is, and gives false. */
export function openScreen(name: string | null | undefined, details: Details = new URLSearchParams()) {
  const section = resolveSettingsSection(name)
  const screen = name && Object.hasOwn(SCREENS, name) ? SCREENS[name] : undefined
  if (!section && !screen) return false
  closeAllLayers()
  if (section) show('settings', { section, sub: details.get('sub') ?? undefined })
  else screen!(details)
  return true
}
