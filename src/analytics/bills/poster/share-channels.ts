export type ShareChannel = 'save' | 'wechat' | 'moments' | 'qq' | 'qzone'

interface ChannelRow {
  channel: ShareChannel
  caption: string
  icon: string
  /** Stands over the finished picture. */
  title: string
}

export const SHARE_CHANNELS: ChannelRow[] = [
  { channel: 'save', caption: '保存图片', icon: 'save_img', title: '账单长图海报' },
  { channel: 'wechat', caption: '微信', icon: 'wechat', title: '微信分享' },
  { channel: 'moments', caption: '朋友圈', icon: 'moments', title: '微信朋友圈分享' },
  { channel: 'qq', caption: 'QQ', icon: 'qq', title: 'QQ 好友分享' },
  { channel: 'qzone', caption: 'QQ空间', icon: 'qzone', title: 'QQ 空间分享' },
]
