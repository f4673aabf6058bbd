/** The pages of the settings that links can name. */
export const settingsSectionKeys = [
  'user_profile',
  'category_settings',
  'tag_settings',
  'calendar_settings',
  'month_start_day',
  'default_type',
  'chart_settings',
  'export_data',
  'reminders',
  'theme_dress',
  'sound_haptic',
  'template_widget',
  'data_recovery',
  'data_migration',
  'scheduled',
  'security_lock',
  'invite',
  'cash_flow',
  'reconciliation',
  'encrypted_collaboration',
] as const

export type SettingsSection = (typeof settingsSectionKeys)[number]

const ALIASES = new Map<string, SettingsSection>([
  ['widget', 'template_widget'],
  ['recovery', 'data_recovery'],
  ['migration', 'data_migration'],
  ['lock', 'security_lock'],
  ['invite_poster', 'invite'],
])

export function resolveSettingsSection(value?: string | null): SettingsSection | undefined {
  return settingsSectionKeys.find((key) => key === value) ?? ALIASES.get(value ?? '')
}
