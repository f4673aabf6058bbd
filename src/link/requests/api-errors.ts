import { Failure, LINE_BROKEN } from '@/base/failure'

const FIELD_LABELS: Record<string, string> = {
  phone: '手机号',
  password: '密码',
  new_password: '新密码',
  username: '账号',
  code: '验证码',
}

// By these callers tell a failure from others: `codeOf(error) === VAULT_LOCKED`. The server sends further ones.

/** Nothing came back, or nothing whole. The server may have done what was asked all the same. */
export const NO_ANSWER = 'NO_ANSWER'
/** The server wants a new login. */
export const LOGIN_ENDED = 'REMOTE_AUTH_REQUIRED'
/** The vault has to be opened first. */
export const VAULT_LOCKED = 'VAULT_LOCKED'
/** Somebody was quicker, or it was done before. */
export const CONFLICT = 'CONFLICT'
/** The person is no longer a member of the book. */
export const BOOK_LEFT = 'BOOK_LEFT'
/** The server has lost whose ledger lies on the device, and would open another in its place. */
export const LEDGER_UNPROVEN = 'LEDGER_UNPROVEN'
/** The browser has to pass the entrance of the console again. */
export const ENTRANCE_CLOSED = 'ENTRANCE_CLOSED'
/** There is no such thing, or the server is older than the page. */
export const NOT_FOUND = 'NOT_FOUND'
/** The server will never take it, however often it comes. */
export const REFUSED = 'REFUSED'

const CODES: Record<number, string> = {
  401: LOGIN_ENDED,
  404: NOT_FOUND,
  405: NOT_FOUND,
  409: CONFLICT,
  423: VAULT_LOCKED,
  502: NO_ANSWER,
  503: NO_ANSWER,
  504: NO_ANSWER,
}

/** Too slow, or too often: later it may be taken. */
const PASSING = [408, 429]

const SERVER_DOWN = '服务器没有回应：请看看家里的电脑是否开着、连着网，然后再试'

/** The one sentence in whatever shape the server put its refusal. */
export function formatApiError(body: any, fallback = '操作失败'): string {
  if (!body) return fallback
  if (typeof body !== 'object') return String(body)
  const problem = 'detail' in body ? body.detail : 'message' in body ? body.message : body.error
  if (!problem) return fallback
  if (Array.isArray(problem)) {
    const complaints = problem.map(fieldComplaint).filter(Boolean)
    if (complaints.length) return complaints.join('；')
  }
  if (typeof problem !== 'object') return String(problem)
  if (typeof problem.message === 'string') return problem.message
  if (typeof problem.msg === 'string') return problem.msg
  if (problem.detail) return formatApiError({ detail: problem.detail }, fallback)
  return asJson(problem) ?? fallback
}

/** What the person reads of a refusal: what the server says, else `otherwise`. */
export function responseErrorMessage(status: number, text: string, otherwise: string): string {
  const body = parse(text)
  if (status < 500) return formatApiError(body, otherwise)
  const unreachable = [502, 503, 504].includes(status)
  if (unreachable || /ECONNREFUSED|Proxy error|Bad Gateway/.test(text)) return SERVER_DOWN
  return body === undefined && text && !isPage(text) ? text : formatApiError(body, otherwise)
}

/** Tells the person why something was refused, and callers by its code which case it is. */
export async function refusalOf(reply: Response, otherwise: string): Promise<Failure> {
  const { status } = reply
  const text = await reply.text().catch(() => '')
  const { detail, error } = Object(parse(text))
  const isFinal = status < 500 && !PASSING.includes(status)
  const code = detail?.code ?? error?.code ?? CODES[status] ?? (isFinal ? REFUSED : undefined)
  return new Failure(responseErrorMessage(status, text, otherwise), { code })
}

/** The body of a successful reply; a refusal is thrown. */
export async function readJsonResponse(reply: Response, otherwise: string): Promise<any> {
  if (!reply.ok) throw await refusalOf(reply, otherwise)
  const text = await reply.text().catch(explainBreak)
  const body = parse(text)
  if (body !== undefined) return body
  const sentence = isPage(text)
    ? `服务器响应异常 (返回了 HTML 页面，HTTP ${reply.status})，请检查接口配置或网络服务状态`
    : `数据解析异常 (HTTP ${reply.status}): ${text.slice(0, 80)}`
  throw new Failure(sentence, { code: NO_ANSWER })
}

/** Each browser has words of its own for a line that breaks. Whoever has withdrawn a question wants to hear none. */
export function explainBreak(error: Error): never {
  if (error instanceof Failure || error.name === 'AbortError') throw error
  throw new Failure(LINE_BROKEN, { code: NO_ANSWER, cause: error })
}

const isPage = (text: string) => /<!DOCTYPE|<html/i.test(text)

function fieldComplaint(item: any): string {
  if (typeof item === 'string') return item
  if (!item || typeof item !== 'object' || !('msg' in item)) return ''
  const label = FIELD_LABELS[item.loc?.at?.(-1)] ?? ''
  const message = String(item.msg)
  if (message.includes('at least')) {
    const least = /at least (\d+)/.exec(message)?.[1] ?? 6
    return `${label || '内容'}长度至少需要 ${least} 位字符`
  }
  if (/Field required|missing/.test(message)) return `请输入${label || '必填项'}`
  return label ? `${label}: ${message}` : message
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function asJson(value: unknown) {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}
