import type { KillSwitch } from './assistant/model/kill-switch'
import type { Model } from './assistant/model/model'
import type { OperatorLog } from './console/log'
import type { Database } from './database/database'
import type { Pasts } from './journal/pasts'
import type { PasswordTrials } from './people/password-trials'
import type { VaultTokens } from './vault/tokens'

/** What the routes work with. */
export interface Household {
  database: Database
  trials: PasswordTrials
  vaults: VaultTokens
  pasts: Pasts
  log: OperatorLog
  /** Whether anyone who reaches the server may register. */
  takesNewcomers: boolean
  /** The address under which other devices open the server. */
  publicUrl?: string
  /** Who tells the newest exchange rates. */
  ratesUrl?: string
  /** Who answers beside the rules, unless operators have chosen somebody else. */
  model?: Model
  killSwitch: KillSwitch
}
