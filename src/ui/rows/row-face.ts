import type { LucideIcon } from '@lucide/vue'

/** What every row shows. */
export interface RowFace {
  title: string
  /** A second line. */
  hint?: string
  icon?: LucideIcon
  /** The colours of a tile under the icon. Long lists have them, one tone a group. */
  tile?: string
  /** It destroys something. */
  warns?: boolean
}
