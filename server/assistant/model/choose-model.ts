import { ROUTED_CAPABILITIES, type Capability } from '@/ledger/assistant/capabilities'
import type { Database } from '../../database/database'
import { aiPointsOf } from '../points/points'
import type { KillSwitch } from './kill-switch'
import type { Model } from './model'
import { findRouted } from './model-routes'

/** A model that may be asked, for whom and for what. */
export interface Task {
  model: Model
  capability: Capability
  /** Nobody, where the server asks for itself. */
  userId: string | null
  /** Ends the work once models are blocked. */
  stopped: AbortSignal
}

export type Lack = 'MODEL' | 'PAUSED' | 'POINTS'
export type Choice = { task: Task; lack?: undefined } | { task?: undefined; lack: Lack }

/** Where models are found, and whether they may be asked. */
export interface Models {
  database: Database
  /** With which the server was started. */
  model?: Model
  killSwitch: KillSwitch
}

/** Decides whether a model is asked, and which. Nobody else does. */
export function chooseModel(models: Models, capability: Capability, userId: string): Choice {
  const model = findModel(models, capability)
  if (!model) return { lack: 'MODEL' }
  if (models.killSwitch.isOn()) return { lack: 'PAUSED' }
  if (aiPointsOf(models.database, userId) <= 0) return { lack: 'POINTS' }
  return { task: { model, capability, userId, stopped: models.killSwitch.signal() } }
}

/** Pictures leave the house only where operators have sent them. */
const findModel = ({ database, model }: Pick<Models, 'database' | 'model'>, capability: Capability) =>
  findRouted(database, capability) ?? (capability.endsWith('_vision') ? undefined : model)

/** Whether anybody would be asked for anything. */
export const hasModel = (models: Pick<Models, 'database' | 'model'>) =>
  ROUTED_CAPABILITIES.some((capability) => findModel(models, capability))

/** Why no model has answered, once there was time for it. */
export const lackOf = ({ task, lack }: Choice): Lack | 'FAILED' =>
  lack ?? (task.stopped.aborted ? 'PAUSED' : 'FAILED')
