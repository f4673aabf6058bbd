export type ShareChannel = 'save' | 'wechat' | 'moments' | 'qq' | 'qzone'

interface ChannelRow {
  channel: ShareChannel
  caption: string
  icon: string
  /** Stands over the finished picture. */
  title: string
}

const ROWS: [channel: ShareChannel, caption: string, icon: string, title: string][] = [
  ['save', '保存图片', 'save_img', '账单长图海报'],
  ['wechat', '微信', 'wechat', '微信分享'],
  ['moments', '朋友圈', 'moments', '微信朋友圈分享'],
  ['qq', 'QQ', 'qq', 'QQ 好友分享'],
  ['qzone', 'QQ空间', 'qzone', 'QQ 空间分享'],
]

export const SHARE_CHANNELS = ROWS.map(([channel, caption, icon, title]): ChannelRow => ({
  channel,
  caption,
  icon,
  title,
}))
