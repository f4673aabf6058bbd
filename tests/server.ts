import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const MAIN = fileURLToPath(new URL('../dist/server/main.js', import.meta.url))
const OPERATOR = fileURLToPath(new URL('../dist/server/operator.js', import.meta.url))

export interface RunningServer {
  address: string
  /** Where it keeps everything. */
  dataFolder: string
  stop(): Promise<void>
  /** Starts it again after a stop, at the same address. */
  start(settings?: Record<string, string>): Promise<void>
}

export interface DataFolder {
  path: string
  remove(): void
}

export function emptyDataFolder(): DataFolder {
  const path = mkdtempSync(join(tmpdir(), 'hehe-journey-'))
  return { path, remove: () => rmSync(path, { recursive: true, force: true }) }
}

export async function startServer(dataFolder: string): Promise<RunningServer> {
  let running = await run(dataFolder)
  const { address } = running
  return {
    address,
    dataFolder,
    stop: () => running.stop(),
    async start(settings) {
      running = await run(dataFolder, { HEHE_PORT: new URL(address).port, ...settings })
    },
  }
}

/** Settings for a server whose clock begins at that time. */
export function clockFrom(time: string) {
  const code = `const Real = Date
    const past = Real.now() - ${Date.parse(time)}
    const now = () => Real.now() - past
    globalThis.Date = class extends Real {
      constructor(...given) { given.length ? super(...given) : super(now()) }
      static now = now
    }`
  return { NODE_OPTIONS: `--import data:text/javascript,${encodeURIComponent(code)}` }
}

/** Makes an operator as `npm run operator` does, and gives the link that it prints. */
export function makeOperator({ address, dataFolder }: RunningServer, name: string, password = ''): string {
  const env = { ...process.env, HEHE_DATA: dataFolder, HEHE_PUBLIC_URL: address }
  return execFileSync(process.execPath, [OPERATOR], {
    env,
    input: `${name}\n${password}\n`,
    encoding: 'utf8',
  }).trim()
}

/** Runs the server as `npm start` does, and waits for the address that it prints. */
async function run(dataFolder: string, settings: Record<string, string> = {}) {
  const child = spawn(process.execPath, [MAIN], {
    env: { ...process.env, HEHE_DATA: dataFolder, HEHE_PORT: '0', HEHE_HOST: '127.0.0.1', ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  const address = await new Promise<string>((resolve, reject) => {
    let printed = ''
    child.stdout.on('data', (text) => {
      printed += text
      const found = /http:\/\/localhost:\d+/.exec(printed)
      if (found) resolve(found[0])
    })
    child.once('exit', () => reject(new Error(`The server ended before it listened: ${printed}`)))
  })
  return {
    address,
    /** As Ctrl+C does, which arrives more than once. */
    async stop() {
      const press = setInterval(() => child.kill('SIGINT'))
      await ended
      clearInterval(press)
    },
  }
}
