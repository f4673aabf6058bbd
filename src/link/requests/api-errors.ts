import { Failure } from '@/base/failure'

const FIELD_LABELS: Record<string, string> = {
  phone: '手机号',
  password: '密码',
  new_password: '新密码',
  username: '账号',
  code: '验证码',
}

// By its code callers tell a failure from others: `codeOf(error) === VAULT_LOCKED`. Further ones come from the server.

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

const CODES: Record<number, string> = {
  401: LOGIN_ENDED,
  409: CONFLICT,
  423: VAULT_LOCKED,
  502: NO_ANSWER,
  503: NO_ANSWER,
  504: NO_ANSWER,
}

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

/** What the person is told when a request was refused. */
export async function responseErrorMessage(reply: Response, fallback: string): Promise<string> {
  const text = await reply.text().catch(() => '')
  const body = parse(text)
  if (reply.status < 500) return formatApiError(body, fallback)
  const unreachable = [502, 503, 504].includes(reply.status)
  if (unreachable || /ECONNREFUSED|Proxy error|Bad Gateway/.test(text)) return SERVER_DOWN
  const internal = `后端服务内部异常 (HTTP ${reply.status})`
  return body === undefined ? text || internal : formatApiError(body, internal)
}

/** Which case a refusal is: the server's own word, else what its status means. */
export async function refusalCode(reply: Response): Promise<string | undefined> {
  const { detail, error } = Object(parse(await reply.text().catch(() => '')))
  return detail?.code ?? error?.code ?? CODES[reply.status]
}

/** The body of a successful reply; any other reply throws its message. */
export async function readJsonResponse(reply: Response, fallback = '操作失败'): Promise<any> {
  const text = await reply.text()
  const body = parse(text)
  if (body === undefined) {
    if (/<!DOCTYPE|<html/.test(text)) {
      throw new Failure(
        `服务器响应异常 (返回了 HTML 页面，HTTP ${reply.status})，请检查接口配置或网络服务状态`,
      )
    }
    throw new Failure(`数据解析异常 (HTTP ${reply.status}): ${text.slice(0, 80)}`)
  }
  if (!reply.ok) throw new Failure(formatApiError(body, `${fallback} (HTTP ${reply.status})`))
  return body
}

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
