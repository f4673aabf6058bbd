import { setImmediate } from 'node:timers/promises'
import { finishInSlices, type SlicedWork } from '@/base/slices'

/** Does long work so that other requests are heard in between. */
export const inTurns = <Result>(work: SlicedWork<Result>) => finishInSlices(work, () => setImmediate())
