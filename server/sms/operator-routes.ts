import { SmsGatewayConfig, SmsTest } from '@/protocol/console/sms'
import type { Household } from '../household'
import { guardAddress } from '../requests/masks'
import { serve, type App } from '../requests/serve'
import { makeCode } from './codes'
import { readGateway, saveGateway, withWholeAddress } from './gateway'
import { assertCanSend, sendMessage } from './send-message'

/** Whoever receives the codes signs in as anybody: it takes the unlock to say where they go. */
export function smsRoutes(app: App, { database, log }: Household) {
  serve(app, 'GET /api/admin/sms/config', { needs: 'operator' }, ({ isUnlocked }) => {
    const gateway = readGateway(database)
    return { data: { ...gateway, webhook_url: guardAddress(gateway.webhook_url, isUnlocked) } }
  })

  serve(app, 'POST /api/admin/sms/config', { needs: 'unlocked', takes: SmsGatewayConfig }, (request) => {
    const gateway = withWholeAddress(database, request.body)
    // Nobody could register any more.
    if (gateway.enabled) assertCanSend(gateway)
    database.transaction(() => {
      saveGateway(database, gateway)
      log(request, `保存了短信配置：${gateway.enabled ? '开启' : '关闭'}，${gateway.provider}`)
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
