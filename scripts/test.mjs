// Runs every check there is, all of them even when one fails, and ends with one line over them all.
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildWhenChanged, findBrowser, installPackages, root } from './prepare.mjs'

const total = { passed: 0, failed: 0 }
const reports = mkdtempSync(join(tmpdir(), 'hehe-tests-'))
const clockNotes = join(reports, 'clock')
const scratch = mkdtempSync(join(hasRoom('/dev/shm') ? '/dev/shm' : tmpdir(), 'hehe-scratch-'))
process.on('exit', () => rmSync(scratch, { recursive: true, force: true, maxRetries: 5 }))
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(1))

try {
  installPackages()
} catch (error) {
  console.error(error.message)
  process.exit(1)
}

// The browsers wait more than they work, so the rest runs beside them.
await Promise.all([
  stage('浏览器测试', journeys),
  (async () => {
    await stage('规范', () => check('oxlint', ['--deny-warnings']))
    await stage('格式', () => check('prettier', ['--check', '--log-level', 'warn', '.']))
    await stage('类型', () => check('vue-tsc', ['--noEmit']))
    await stage('单元测试，东八区', () => unitTests('Asia/Shanghai', { HEHE_CLOCK_NOTES: clockNotes }))
    // Days and months are counted in UTC+8 wherever the device is. What looks at its clock is tried elsewhere, too.
    await stage('单元测试，西八区', () => unitTests('America/Los_Angeles', {}, filesWithClock()))
  })(),
])

console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed ? 1 : 0)

/** Linux keeps /dev/shm in memory: the households of the tests there need not wait for the disk after each change. */
function hasRoom(folder) {
  if (!existsSync(folder)) return false
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize > 2 ** 30
}

async function stage(name, work) {
  let result
  try {
    result = await work()
  } catch (error) {
    result = { passed: 0, failed: 1, output: error.message }
  }
  console.log(`\n== ${name}\n${result.output}`)
  total.passed += result.passed
  total.failed += result.failed
}

/** Runs a tool of the project's own, and gives its exit code and all that it printed. */
function run(name, args, settings = {}) {
  const tool = spawn(join(root, 'node_modules/.bin', name), args, {
    cwd: root,
    env: { ...process.env, TMPDIR: scratch, ...settings },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [tool.stdout, tool.stderr]) stream.on('data', (text) => (output += text))
  return new Promise((resolve, reject) => {
    tool.on('error', reject)
    tool.on('close', (status) => resolve({ status, output }))
  })
}

async function check(tool, args) {
  const { status, output } = await run(tool, args)
  return { output, passed: status ? 0 : 1, failed: status ? 1 : 0 }
}

async function unitTests(zone, settings, files = []) {
  const report = join(reports, `unit-${zone.replace('/', '-')}.json`)
  const args = [
    'run',
    '--maxWorkers=60%',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...files,
  ]
  const result = await run('vitest', args, { TZ: zone, ...settings })
  return figures(report, result, (all) => [all.numPassedTests, all.numFailedTests])
}

/** Every file is tried where none was noted. */
function filesWithClock() {
  return existsSync(clockNotes) ? [...new Set(readFileSync(clockNotes, 'utf8').trim().split('\n'))] : []
}

async function journeys() {
  const browser = findBrowser()
  buildWhenChanged()
  const report = join(reports, 'journeys.json')
  const settings = { HEHE_BROWSER: browser, PLAYWRIGHT_JSON_OUTPUT_NAME: report }
  const result = await run('playwright', ['test', '--reporter=list,json'], settings)
  return figures(report, result, ({ stats }) => [stats.expected + stats.flaky, stats.unexpected])
}

/** Reads a runner's own figures. A runner that failed without a failed test has still failed. */
function figures(report, { status, output }, read) {
  const [passed, failed] = existsSync(report) ? read(JSON.parse(readFileSync(report, 'utf8'))) : [0, 0]
  return { output, passed, failed: status === 0 ? failed : Math.max(failed, 1) }
}
