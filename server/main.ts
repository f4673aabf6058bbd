import { fileURLToPath } from 'node:url'
import { readModel } from './assistant/model/model'
import { HEHE_DATA, HEHE_HOST, HEHE_PORT, readPublicUrl } from './environment'
import { readNeighbours } from './requests/headers'
import { startServer } from './server'

const {
  HEHE_REGISTER = 'on',
  HEHE_ORIGINS = '',
  HEHE_RATES_URL = '',
  HEHE_AI_URL = '',
  HEHE_AI_MODEL = '',
  HEHE_AI_KEY = '',
} = process.env

// What the household writes down is for nobody else who uses this computer.
process.umask(0o077)

// Ctrl+C arrives twice: from the terminal, and through `npm start`.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => process.exit())

try {
  const { address } = await startServer({
    host: HEHE_HOST,
    port: Number(HEHE_PORT),
    dataFolder: HEHE_DATA,
    takesNewcomers: HEHE_REGISTER === 'on',
    neighbours: readNeighbours(HEHE_ORIGINS),
    publicUrl: readPublicUrl(),
    ratesUrl: HEHE_RATES_URL,
    model: readModel(HEHE_AI_URL, HEHE_AI_MODEL, HEHE_AI_KEY),
    pageFolder: fileURLToPath(new URL('../page', import.meta.url)),
  })
  // Browsers make passkeys for a name only, and keep a ledger of its own for each address.
  process.stdout.write(`${address.replace('127.0.0.1', 'localhost')}\n`)
} catch (error) {
  console.error(describeFailure(error))
  process.exitCode = 1
}

function describeFailure(error: unknown): string {
  const { code = '', message, syscall } = error as NodeJS.ErrnoException
  if (code === 'EADDRINUSE') return `端口 ${HEHE_PORT} 已被占用。用 HEHE_PORT 换一个端口再启动。`
  if (syscall !== 'listen' && /^(EACCES|EROFS|SQLITE_CANTOPEN|SQLITE_READONLY)/.test(code))
    return `数据文件夹 ${HEHE_DATA} 不能写入。请检查它和里面文件的权限，再启动。`
  if (code === 'SQLITE_FULL') return '磁盘已满。请先清理出空间，再启动。'
  return `服务器没有启动：${message}`
}
