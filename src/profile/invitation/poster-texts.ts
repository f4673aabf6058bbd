/** What stands on the poster, on the screen as in the picture. */
export const POSTER = {
  brand: '禾禾记账',
  tagline: '轻奢自律 · 优雅家庭财务伴侣',
  invitation: '✨ 诚邀好友体验极速智能记账',
  codeLabel: '您的专属邀请码',
  scan: '📱 微信 / 浏览器扫码立即体验',
  footer: '官方正版 · 纯净无广告 · 数据自治',
  logo: '/logo.png',
}
