import { Type, type Static } from 'typebox'

export type SmsProvider = Static<typeof SmsProvider>
const SmsProvider = Type.Enum(['aliyun', 'tencent', 'webhook', 'mock'], { otherwise: '短信服务商无效' })

const text = (otherwise: string, maxLength = 200) => Type.String({ maxLength, otherwise })

/** How codes reach a phone. Two of the providers have fields of their own. */
export type SmsGatewayConfig = Static<typeof SmsGatewayConfig>
export const SmsGatewayConfig = Type.Object({
  /** Whether registration takes a code, and one can sign in with it. */
  enabled: Type.Boolean(),
  provider: SmsProvider,
  access_key_id: text('AccessKey ID 最多 200 字'),
  /** Told in asterisks. These, or nothing, leave it as it is. */
  access_key_secret: text('AccessKey Secret 最多 200 字'),
  sign_name: text('短信签名最多 200 字'),
  template_code: text('模板 CODE 最多 200 字'),
  login_template_code: text('模板 CODE 最多 200 字'),
  /** Told whole to the unlocked only. As the others read it, it stays as it is. */
  webhook_url: text('推送地址最多 1000 字', 1000),
  /** For how long a code is good. */
  expire_seconds: Type.Integer({ minimum: 60, maximum: 1800, otherwise: '验证码有效时长可填 60–1800 秒' }),
})

export type SmsTest = Static<typeof SmsTest>
export const SmsTest = Type.Object({
  phone: Type.String({ pattern: '^\\d{11}$', otherwise: '请输入有效的 11 位测试手机号' }),
})
