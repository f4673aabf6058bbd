/*
 * Names the way to the server by its address alone, without a request.
 */
import { getApiBase } from '@/link/requests/addresses'

interface ServerLine {
  name: string
  safety: string
}

/** How safe the way to the server is. */
export function serverLine(base = getApiBase() || location.origin): ServerLine {
  const { protocol, hostname } = new URL(base)
  const isHere = protocol === 'coinquill-api:' || ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
  if (isHere) return { name: '本机', safety: '服务端就在这台设备上，数据不经过网络' }
  return protocol === 'https:'
    ? { name: 'HTTPS', safety: 'HTTPS 传输；版本由连接协商' }
    : { name: 'HTTP', safety: '当前为 HTTP 连接，请检查服务端地址' }
}
