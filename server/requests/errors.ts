import type { FastifyError, FastifyReply, FastifyRequest } from 'fastify'
import { Failure } from '@/base/failure'
import { Refusal } from './refusal'
import type { App } from './serve'

const MESSAGES: Record<number, string> = {
  400: '请求格式不正确',
  413: '提交的内容过大',
  415: '不支持的内容类型',
}

/** Every failure is answered as JSON with a sentence in `detail`, and never with the program's inside. */
export function answerErrors(app: App) {
  app.setNotFoundHandler((_request, reply) => reply.code(404).send({ detail: '没有找到请求的内容' }))
  app.setErrorHandler(answerError)
}

export function answerError(error: FastifyError | Failure, request: FastifyRequest, reply: FastifyReply) {
  const { status, detail } = explainError(error, `${request.method} ${request.routeOptions.url}`)
  return reply.code(status).send({ detail })
}

/** What the asker may know of a failure. Of the program's own mistakes it is only logged `where` they happened. */
export function explainError(error: FastifyError | Failure, where: string) {
  if (error instanceof Refusal) return { status: error.status, detail: error.detail }
  // A rule of the ledger refuses in words for the person, wherever it is applied to what was asked.
  if (error instanceof Failure) return { status: 422, detail: error.message }

  const status = error.statusCode ?? 500
  if (status < 500) return { status, detail: MESSAGES[status] ?? '请求无法处理' }

  console.error(`${where}:`, error)
  // Trying again helps nobody until someone at home makes room.
  if (['SQLITE_FULL', 'ENOSPC'].includes(error.code!))
    return { status: 507, detail: '服务器的磁盘已满，请先清理出空间' }
  return { status: 500, detail: '服务器出错了，请稍后重试' }
}
