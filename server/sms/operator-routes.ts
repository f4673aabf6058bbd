import { SmsGatewayConfig, SmsTest } from '@/protocol/console/sms'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { makeCode } from './codes'
import { readGateway, saveGateway } from './gateway'
import { assertCanSend, sendMessage } from './send-message'

/** Whoever receives the codes signs in as anybody: it takes the unlock to say where they go. */
export function smsRoutes(app: App, { database, log }: Household) {
  serve(app, 'GET /api/admin/sms/config', { needs: 'operator' }, () => ({ data: readGateway(database) }))

  serve(app, 'POST /api/admin/sms/config', { needs: 'unlocked', takes: SmsGatewayConfig }, (request) => {
    const { body } = request
    // Nobody could register any more.
    if (body.enabled) assertCanSend(body)
    database.transaction(() => {
      saveGateway(database, body)
      log(request, `保存了短信配置：${body.enabled ? '开启' : '关闭'}，${body.provider}`)
    })
    return { status: 'ok' }
  })

  serve(app, 'POST /api/admin/sms/test', { needs: 'unlocked', takes: SmsTest }, async (request) => {
    // The code is kept nowhere, and opens nothing.
    await sendMessage(database, request.body.phone, makeCode())
    log(request, '发送了测试短信')
    const isMock = readGateway(database).provider === 'mock'
    return { message: isMock ? '测试验证码已打印在服务器的终端里' : '测试短信发送成功' }
  })
}
