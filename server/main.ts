import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startServer } from './server'

const { HEHE_HOST = '127.0.0.1', HEHE_PORT = '8008', HEHE_DATA = join(homedir(), 'hehe-tally') } = process.env

try {
  const { address, stop } = await startServer({
    host: HEHE_HOST,
    port: Number(HEHE_PORT),
    dataFolder: HEHE_DATA,
    pageFolder: fileURLToPath(new URL('../page', import.meta.url)),
  })
  // Browsers make passkeys for a name only, and keep a ledger of its own for each address.
  process.stdout.write(`${address.replace('127.0.0.1', 'localhost')}\n`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void stop())
} catch (error) {
  console.error(describeFailure(error))
  process.exitCode = 1
}

function describeFailure(error: unknown): string {
  const { code, message } = error as NodeJS.ErrnoException
  if (code === 'EADDRINUSE') return `端口 ${HEHE_PORT} 已被占用。用 HEHE_PORT 换一个端口再启动。`
  return `服务器没有启动：${message}`
}
