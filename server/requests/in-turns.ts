import { setTimeout } from 'node:timers/promises'
import { finishInSlices, type SlicedWork } from '@/base/slices'

/** How long one transaction may work. To write it to the disk takes as long again, and more. */
export const PORTION_MS = 25

/** Lets others in amid long work. To hear and answer a request takes several turns of the program, so one is not enough. */
export const pause = () => setTimeout(2)

/** Does long work so that other requests are heard in between. */
export const inTurns = <Result>(work: SlicedWork<Result>) => finishInSlices(work, pause)
