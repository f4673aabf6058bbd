import { Failure, sentenceOf } from '@/base/failure'
import { endLogin } from '@/link/login/change-login'
import { addressOf } from '@/link/requests/ask'
import { desktopBridge } from '@/platform/bridges'

const SERVER_KEY = 'cq_server_api_url'
const LONGEST_TEST = 10_000

export const storedAddress = () => localStorage.getItem(SERVER_KEY) ?? ''

export function connectionLabel(mode = desktopBridge()?.backendMode, address = storedAddress()) {
  if (mode === 'needs-configuration') return '连接需配置'
  if (mode === 'local-service') return '本机服务'
  if (mode) return '云端同步'
  return address === 'http://127.0.0.1:8008' ? '本地单机' : '线上云端'
}

export function connectionDescription(mode = desktopBridge()?.backendMode, address = storedAddress()) {
  if (mode === 'local-service') return '连接已配置的本机服务；离线记账保存在此设备'
  return address ? '自定义私有节点' : '提供这个页面的服务器'
}

/** The address without what people leave at its end. Only a web server can be one. */
export function readAddress(typed: string): string {
  const address = typed.trim().replace(/\/+$/, '')
  if (address && !/^https?:\/\/[^/\s]/i.test(address)) throw new Failure('地址要以 https:// 或 http:// 开头')
  return address
}

/** What answers there, with its name and version when it tells them. */
export async function askServerName(address: string): Promise<string> {
  const { service = '禾禾记账', version = 'v2.0.13' } = await checkServer(address).catch((error) => {
    throw new Failure(explainFailure(error))
  })
  return `服务名: ${service} (版本: ${version})`
}

async function checkServer(address: string): Promise<{ service?: string; version?: string }> {
  const check = desktopBridge()?.checkBackend
  if (check) return check(address)
  const health = address + addressOf('GET /api/system/health', {})
  const reply = await fetch(health, { signal: AbortSignal.timeout(LONGEST_TEST) })
  if (!reply.ok) throw new Failure(`HTTP ${reply.status}`)
  return reply.json()
}

/** Why it failed, and what may help when the address is right. */
const explainFailure = (error: unknown) =>
  `❌ 连接失败: 无法访问该服务器，请检查网络或端口是否开放 (${sentenceOf(error, '没有收到答复')})。` +
  '地址没有错的话，请在两台服务器的 HEHE_ORIGINS 里写上对方的地址。'

/** The login belongs to the server that gave it, and goes to no other. The ledger stays on the device. */
export function chooseServer(address: string) {
  if (originOf(address) !== originOf(storedAddress())) endLogin()
  if (address) localStorage.setItem(SERVER_KEY, address)
  else localStorage.removeItem(SERVER_KEY)
}

const originOf = (address: string) => new URL(address || location.href).origin
