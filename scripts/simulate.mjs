// Plays the simulation of several devices and a server, which `npm test` plays for a few seeds, for as many as one likes:
//   npm run simulate -- --seeds 1000
//   npm run simulate -- --seed 42      one seed, with its whole story
//   npm run simulate -- --seeds 1000 --ending older-copy      the server goes back to a copy from the middle of the story
// With --processes it takes fewer processors than there are.
import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { runnerImport } from 'vite'
import { root } from './prepare.mjs'

const { values } = parseArgs({
  options: {
    seeds: { type: 'string' },
    seed: { type: 'string' },
    ending: { type: 'string' },
    processes: { type: 'string' },
  },
})
const first = Number(values.seed ?? 1)
const count = Number(values.seeds ?? (values.seed ? 1 : 100))
const processes = Number(values.processes ?? availableParallelism())

if (process.send) await playForParent()
else if (count === 1) await tellStory(first)
else await playAll()

async function prepareSeeds() {
  const options = { root, logLevel: 'error', resolve: { alias: { '@': join(root, 'src') } } }
  const { module } = await runnerImport(join(root, 'tests/simulation/play-seed.ts'), options)
  return module.prepareSeeds()
}

async function tellStory(seed) {
  const playSeed = await prepareSeeds()
  const { story, failure } = await playSeed(seed, values.ending)
  const end = failure || `Seed ${seed} passes.`
  // A pipe has taken all of it before the process ends.
  process.stdout.write(`${story.join('\n')}\n\n${end}\n`, () => process.exit(failure ? 1 : 0))
}

async function playForParent() {
  const playSeed = await prepareSeeds()
  process.on('message', async (seed) =>
    process.send({ failure: (await playSeed(seed, values.ending)).failure }),
  )
  process.send({})
}

/** Each processor plays one seed after the other. */
async function playAll() {
  const begun = Date.now()
  const failed = []
  let next = first
  const fail = (seed, failure) => {
    failed.push(seed)
    console.log(`\n${failure}`)
  }
  const players = Array.from({ length: Math.min(processes, count) }, () => {
    const player = fork(fileURLToPath(import.meta.url), process.argv.slice(2))
    let playing
    player.on('message', ({ failure }) => {
      if (failure) fail(playing, failure)
      playing = next < first + count ? next++ : undefined
      if (playing) player.send(playing)
      else player.disconnect()
    })
    return new Promise((resolve) => {
      player.on('exit', () => {
        if (playing) fail(playing, `Seed ${playing} has ended its process.`)
        resolve()
      })
    })
  })
  await Promise.all(players)
  const seconds = Math.round((Date.now() - begun) / 1000)
  const played = next - first
  console.log(`${played - failed.length} of ${count} seeds pass, in ${seconds} s.`, ...failed)
  process.exit(played < count || failed.length ? 1 : 0)
}
