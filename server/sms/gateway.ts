import { isMaskedAddress, maskAddress } from '@/base/mask-address'
import type { SmsGatewayConfig } from '@/protocol/console/sms'
import type { Database } from '../database/database'
import { seal } from '../database/sealed'
import { Refusal } from '../requests/refusal'

const UNSET: Omit<SmsGatewayConfig, 'access_key_secret'> = {
  enabled: false,
  provider: 'webhook',
  access_key_id: '',
  sign_name: '禾禾记账',
  template_code: '',
  login_template_code: '',
  webhook_url: '',
  expire_seconds: 300,
}

/** Stands for a secret that is there. */
const MASK = '*'.repeat(12)

/** As operators see it: without the secret. */
export function readGateway(database: Database): SmsGatewayConfig {
  const stored = database.get<{ settings: string; has_secret: number }>(
    'SELECT settings, secret IS NOT NULL AS has_secret FROM sms_gateway',
  )
  const settings = stored ? JSON.parse(stored.settings) : UNSET
  return { ...settings, access_key_secret: stored?.has_secret ? MASK : '' }
}

/** The same with the whole address, where it comes back as the locked were shown it. */
export function withWholeAddress(database: Database, told: SmsGatewayConfig): SmsGatewayConfig {
  if (!isMaskedAddress(told.webhook_url)) return told
  const { webhook_url } = readGateway(database)
  if (told.webhook_url === maskAddress(webhook_url)) return { ...told, webhook_url }
  throw new Refusal(422, '推送地址有一部分被遮住了，请填写完整的地址')
}

export function saveGateway(database: Database, { access_key_secret, ...settings }: SmsGatewayConfig) {
  const secret = access_key_secret.trim()
  const isNew = !/^\**$/.test(secret)
  database.run(
    `INSERT INTO sms_gateway VALUES (1, @settings, @secret)
     ON CONFLICT DO UPDATE SET settings = excluded.settings, secret = coalesce(excluded.secret, secret)`,
    { settings: JSON.stringify(settings), secret: isNew ? seal(database, Buffer.from(secret)) : null },
  )
}
