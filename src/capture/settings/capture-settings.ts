/*
 * Keeps the capture settings in localStorage as one JSON text. Loading lays the stored fields over
 * the defaults; saving writes everything, then tells listeners, then the shell. A failed write
 * ends the save before either hears of it, so that all go on with what is stored.
 */
import { Failure } from '@/base/failure'
import { readCopy } from '@/link/copies/local-copies'
import { makingRoom } from '@/link/copies/making-room'
import { androidBridge, askShell } from '@/platform/bridges'
import { tellChange } from '@/storage/live'
import type { AutomationSettings } from '../types'
import { DEFAULT_BLACKLIST } from './default-blacklist'

const KEY = 'cq_auto_tracking_settings'

/**
 * Loading clones this object, so whoever changes the keyword list of loaded settings leaves the
 * defaults alone.
 */
export const DEFAULT_AUTOMATION_SETTINGS: AutomationSettings = {
  master_enabled: true,
  engine_accessibility: true,
  engine_notification: true,
  mode: 'silent',
  channel_wechat: true,
  channel_alipay: true,
  channel_bank: true,
  min_amount: 0.1,
  auto_direction: true,
  auto_account: true,
  blacklist_keywords: DEFAULT_BLACKLIST,
}

/** What this device is to record by itself. What an older version did not know yet stands at its default. */
export const loadAutoTrackingSettings = (): AutomationSettings => ({
  ...structuredClone(DEFAULT_AUTOMATION_SETTINGS),
  ...readCopy<Partial<AutomationSettings>>(KEY),
})

/** Keeps the settings, and tells the shell those that it filters by itself. */
export function saveAutoTrackingSettings(settings: AutomationSettings) {
  try {
    makingRoom(() => localStorage.setItem(KEY, JSON.stringify(settings)))
  } catch (cause) {
    throw new Failure('本机存储空间不足，设置没有改变。请清理后重试。', { cause })
  }
  // Must come after the write, since listeners load the settings anew from storage.
  tellChange()
  const forShell = JSON.stringify(partForShell(settings))
  askShell(
    () => androidBridge()?.updateAutomationSettings?.(forShell),
    'Sync auto tracking settings to Android native failed',
  )
}

const partForShell = ({
  master_enabled,
  engine_accessibility,
  engine_notification,
  channel_wechat,
  channel_alipay,
  channel_bank,
  min_amount,
}: AutomationSettings) => ({
  master_enabled,
  engine_accessibility,
  engine_notification,
  channel_wechat,
  channel_alipay,
  channel_bank,
  min_amount,
})
