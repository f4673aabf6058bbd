import type { Database } from '../../database/database'
import { keepSetting, readSetting } from '../../database/settings'
import { ModelFailure } from './model-failure'

const NAME = 'ai_is_blocked'

export type KillSwitch = ReturnType<typeof createKillSwitch>

/** Keeps everybody from asking models, over restarts too, and ends what they are asked at the moment. */
export function createKillSwitch(database: Database) {
  let stop = new AbortController()

  return {
    isOn: () => readSetting<boolean>(database, NAME) ?? false,
    /** Ends whatever has begun before the switch is next turned on. */
    signal: () => stop.signal,
    turn(isOn: boolean) {
      keepSetting(database, NAME, isOn)
      if (!isOn) return
      stop.abort(new ModelFailure('STOPPED'))
      stop = new AbortController()
    },
  }
}
