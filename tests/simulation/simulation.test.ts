import { expect, test } from 'vitest'
import { prepareSeeds } from './play-seed'

const SEEDS = [1, 2, 3, 4, 5, 6]

const playSeed = await prepareSeeds()

test.each(SEEDS)(
  'what was done on several devices is booked once and lost nowhere, seed %i',
  async (seed) => {
    const { failure } = await playSeed(seed)
    expect.soft(failure).toBeUndefined()
  },
  180_000,
)
