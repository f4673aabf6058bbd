// Runs every check there is, all of them even when one fails, and ends with one line over them all.
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildWhenChanged, findBrowser, installPackages, runTool } from './prepare.mjs'

const total = { passed: 0, failed: 0 }
const reports = mkdtempSync(join(tmpdir(), 'hehe-tests-'))

const stages = [
  ['类型', () => check('vue-tsc', ['--noEmit'])],
  ['规范', () => check('oxlint', ['--deny-warnings'])],
  ['格式', () => check('prettier', ['--check', '--log-level', 'warn', '.'])],
  // Days and months are counted in UTC+8 wherever the device is.
  ['单元测试，东八区', () => unitTests('Asia/Shanghai')],
  ['单元测试，西八区', () => unitTests('America/Los_Angeles')],
  ['浏览器测试', journeys],
]

try {
  installPackages()
} catch (error) {
  console.error(error.message)
  process.exit(1)
}

for (const [name, stage] of stages) {
  console.log(`\n== ${name}`)
  try {
    count(stage())
  } catch (error) {
    console.error(error.message)
    count({ passed: 0, failed: 1 })
  }
}

console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed ? 1 : 0)

function count({ passed, failed }) {
  total.passed += passed
  total.failed += failed
}

function check(tool, args) {
  return runTool(tool, args) === 0 ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 }
}

function unitTests(zone) {
  const report = join(reports, `unit-${zone.replace('/', '-')}.json`)
  const args = ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const status = runTool('vitest', args, { env: { ...process.env, TZ: zone } })
  return figures(report, status, (all) => [all.numPassedTests, all.numFailedTests])
}

function journeys() {
  const browser = findBrowser()
  buildWhenChanged()
  const report = join(reports, 'journeys.json')
  const status = runTool('playwright', ['test', '--reporter=list,json'], {
    env: { ...process.env, HEHE_BROWSER: browser, PLAYWRIGHT_JSON_OUTPUT_NAME: report },
  })
  return figures(report, status, ({ stats }) => [stats.expected + stats.flaky, stats.unexpected])
}

/** Reads a runner's own figures. A runner that failed without a failed test has still failed. */
function figures(report, status, read) {
  const [passed, failed] = existsSync(report) ? read(JSON.parse(readFileSync(report, 'utf8'))) : [0, 0]
  return { passed, failed: status === 0 ? failed : Math.max(failed, 1) }
}
