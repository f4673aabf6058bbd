import type { SmsGatewayConfig } from '@/protocol/console/sms'
import type { Database } from '../database/database'
import { findUserByName } from '../people/users'
import { Refusal } from '../requests/refusal'
import { isWebAddress } from '../requests/web-address'
import { readGateway } from './gateway'

const LONGEST_WAIT = 5_000

/** The two cloud services sign requests in a way of their own, which nobody could try here. */
export function assertCanSend({ provider, webhook_url }: SmsGatewayConfig) {
  if (provider === 'mock') return
  if (provider !== 'webhook') {
    throw new Refusal(422, '这台服务器还不能通过云短信发送，请改用「自定义 Webhook」')
  }
  if (!isWebAddress(webhook_url)) {
    throw new Refusal(422, '请填写以 http:// 或 https:// 开头、不带用户名和密码的推送地址')
  }
}

/** Sends a code to a phone, or has whatever stands at the address do it. */
export async function sendMessage(database: Database, phone: string, code: string) {
  const gateway = readGateway(database)
  assertCanSend(gateway)
  if (gateway.provider === 'mock') {
    process.stdout.write(`本地模拟短信：${phone} 的验证码是 ${code}\n`)
    return
  }
  const template_type = findUserByName(database, phone) ? 'login' : 'register'
  const reply = await fetch(gateway.webhook_url, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ phone, code, template_type, timestamp: Date.now() }),
    redirect: 'manual',
    signal: AbortSignal.timeout(LONGEST_WAIT),
  }).catch((error: Error) => {
    throw new Refusal(424, error.name === 'TimeoutError' ? '推送地址 5 秒内没有答复' : '连不上推送地址')
  })
  await reply.body?.cancel()
  if (!reply.ok) throw new Refusal(424, `推送地址没有收下短信，它答复 HTTP ${reply.status}`)
}
