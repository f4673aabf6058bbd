/*
 * Gathers preferences, hidden amounts, the skin, the connection and the sync state into the labels
 * and switches that the settings rows refer to by key. The labels are computed together, and the
 * switches act on the stores they come from. The types ask for an entry for each key that
 * `settings-rows.ts` names.
 */
import { computed } from 'vue'
import { updatePreferences } from '@/link/preferences/preferences'
import { useSyncStatus } from '@/link/sync/sync-status'
import { currentTheme } from '@/ui/skins/worn-skin'
import { bookEntry, type StoredSwitch } from '@/ui/stored-switch'
import { usePreferences } from '@/ui/use-preferences'
import { useHiddenAmounts } from '@/ui/money/hidden-amounts'
import { connectionLabel } from './server-address'
import type { SettingsSwitch, SettingsValues } from './settings-rows'
import { syncLightOf } from './sync-light'

/** What the rows of the settings show, and what their switches do. */
export function useSettings() {
  const { preferences, change } = usePreferences()
  const { hidden, toggle } = useHiddenAmounts()
  const { syncState, isOnline, totalCount } = useSyncStatus()

  const values = computed<SettingsValues>(() => ({
    monthStartDay: { label: `${preferences.value.month_start_day || 1}日` },
    defaultType: { label: preferences.value.default_trans_type === 'INCOME' ? '收入' : '支出' },
    skin: { label: currentTheme.value.name, tag: currentTheme.value.isExclusive ? '专属定制' : undefined },
    connection: { label: connectionLabel() },
    sync: syncLightOf({ state: syncState.value, isOnline: isOnline.value, waiting: totalCount.value }),
  }))

  /** This device's own choice, which new devices of the same person begin with. */
  function toggleHideAmount() {
    // Flips first, because the line below sends `hidden` as it is after the change.
    toggle()
    // A failed update is passed over in silence, and the amounts stay as they were just switched.
    updatePreferences({ hide_amount: hidden.value }).catch(() => {})
  }

  // `bookEntry` already has `isOn` and `toggle`; hiding amounts needs its own toggle to update the
  // preferences too.
  const switches: Record<SettingsSwitch, Pick<StoredSwitch, 'isOn' | 'toggle'>> = {
    hideAmount: { isOn: () => hidden.value, toggle: toggleHideAmount },
    bookEntry,
  }

  return { preferences, change, values, switches }
}
