import { createInterface } from 'node:readline'
import { Writable } from 'node:stream'
import { saveOperator } from './console/operators'
import { openDatabase } from './database/database'
import { HEHE_DATA, HEHE_HOST, HEHE_PORT, readPublicUrl } from './environment'

// Makes an operator, or a new link for one, while the server runs or not. Name and password are typed here, or come through
// a pipe as two lines.

const host = ['127.0.0.1', '0.0.0.0', '::'].includes(HEHE_HOST) ? 'localhost' : HEHE_HOST

process.umask(0o077)

let isHidden = false
const output = new Writable({
  write(text, _, done) {
    if (!isHidden) process.stdout.write(text)
    done()
  },
})
const isTyped = process.stdin.isTTY
const terminal = createInterface({ input: process.stdin, output, terminal: isTyped })
terminal.on('SIGINT', () => process.exit(130))
const lines = terminal[Symbol.asyncIterator]()

try {
  const address = readPublicUrl() ?? `http://${host}:${HEHE_PORT}`
  const name = await ask('管理员的名字：')
  const password = await ask('密码（已有的管理员留空，只换新链接）：', true)
  const token = await saveOperator(openDatabase(HEHE_DATA), name, password)
  if (isTyped) process.stdout.write('用这个链接打开后台，再用名字和密码登录：\n')
  process.stdout.write(`${address}/entrance-secret-key#token=${token}\n`)
} catch (error) {
  console.error((error as Error).message)
  process.exitCode = 1
}
terminal.close()

async function ask(question: string, hidden = false): Promise<string> {
  if (isTyped) {
    terminal.setPrompt(question)
    terminal.prompt()
  }
  isHidden = hidden
  const { value = '' } = await lines.next()
  if (hidden && isTyped) process.stdout.write('\n')
  isHidden = false
  return value
}
