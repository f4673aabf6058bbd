import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { App } from './serve'

const compress = promisify(gzip)
const WORTH_IT = 2 ** 10

/** Sends longer answers compressed to whoever can read that. Pictures are compressed already, and so are the page's files. */
export function compressAnswers(app: App) {
  app.addHook('onSend', async (request, reply, answer) => {
    if (typeof answer !== 'string' || answer.length < WORTH_IT) return answer
    reply.header('vary', 'accept-encoding')
    if (!/\bgzip\b(?! *; *q=0)/.test(String(request.headers['accept-encoding']))) return answer
    reply.header('content-encoding', 'gzip')
    return compress(answer)
  })
}
