import { expect, test } from 'vitest'
import { prepareSeeds } from './play-seed'

const playSeed = await prepareSeeds()

test.each([1, 2, 3])(
  'what devices still hold comes back when the server has gone back to an older copy, seed %i',
  async (seed) => {
    const { failure } = await playSeed(seed, 'older-copy')
    expect.soft(failure).toBeUndefined()
  },
  180_000,
)
