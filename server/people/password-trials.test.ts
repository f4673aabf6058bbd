import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { openDatabase } from '../database/database'
import { createPasswordTrials } from './password-trials'

const SECOND = 1000

const folder = mkdtempSync(join(tmpdir(), 'trials-'))
const database = openDatabase(folder)
beforeEach(() => database.run('DELETE FROM password_trials'))
afterAll(() => {
  database.close()
  rmSync(folder, { recursive: true })
})

type Trial = Parameters<ReturnType<typeof createPasswordTrials>['attempt']>

function guesser() {
  const clock = { now: 0 }
  // Each trial finds a server that has just started.
  const trials = {
    attempt: (...trial: Trial) => createPasswordTrials(database, () => clock.now).attempt(...trial),
  }
  const outcome = (account: string, network: string, right: boolean) =>
    trials.attempt({ account, network }, async () => right).catch(() => 'wait')
  return { clock, outcome }
}

test('each wrong password after the fifth doubles the wait, up to five minutes', async () => {
  const { clock, outcome } = guesser()
  for (let time = 0; time < 5; time += 1) expect(await outcome('lin', 'home', false)).toBe(false)
  for (const seconds of [5, 10, 20, 40, 80, 160, 300, 300]) {
    clock.now += seconds * SECOND - 1
    expect(await outcome('lin', `elsewhere ${seconds}`, true)).toBe('wait')
    clock.now += 1
    expect(await outcome('lin', `elsewhere ${seconds}`, false)).toBe(false)
  }
})

test('the right password ends the wait of the account, not of the network', async () => {
  const { clock, outcome } = guesser()
  for (let time = 0; time < 19; time += 1) await outcome(`account ${time}`, 'home', false)
  expect(await outcome('lin', 'home', true)).toBe(true)
  expect(await outcome('next', 'home', false)).toBe(false)
  expect(await outcome('next', 'home', false)).toBe('wait')
  expect(await outcome('next', 'elsewhere', false)).toBe(false)
  clock.now += 5 * SECOND
  expect(await outcome('lin', 'home', true)).toBe(true)
})

test('wrong passwords of another day do not count', async () => {
  const { clock, outcome } = guesser()
  for (let day = 0; day < 30; day += 1) {
    for (let time = 0; time < 4; time += 1) expect(await outcome('lin', 'home', false)).toBe(false)
    clock.now += 24 * 3600 * SECOND
  }
})
