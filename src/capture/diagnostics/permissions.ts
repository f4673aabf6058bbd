/** What the shell needs from the system, how it stands, and what can be done where it is refused. */
export const PERMISSIONS = [
  {
    service: 'accessibility',
    title: '无障碍服务权限',
    hint: '识别可见的单笔支付详情，金额与商户仍须核对',
    granted: '已授权',
    unknown: '权限待检测',
    remedy: '去开启',
  },
  {
    service: 'notification',
    title: '通知读取权限',
    hint: '可信动账通知按所选模式入账，不保证每笔都有通知',
    granted: '已授权',
    unknown: '权限待检测',
    remedy: '去授权',
  },
  {
    service: 'battery',
    title: '后台无限制运行 (防杀白名单)',
    hint: '防止手机锁屏或深度睡眠时后台服务被清理',
    granted: '已配置',
    unknown: '配置待检测',
    remedy: '优化指引',
  },
] as const

export type Permission = (typeof PERMISSIONS)[number]
