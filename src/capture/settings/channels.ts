/** Where payments are seen. Those without a brand of their own are all banks. */
export const CHANNELS = [
  {
    flag: 'channel_wechat',
    brand: '微信支付',
    title: '微信支付 (WeChat Pay)',
    hint: '支持商户扫码、小程序付款、群收款及转账',
  },
  {
    flag: 'channel_alipay',
    brand: '支付宝',
    title: '支付宝 (Alipay)',
    hint: '支持花呗、余额宝、商家代扣与转账',
  },
  {
    flag: 'channel_bank',
    brand: undefined,
    title: '银行卡动账通知',
    hint: '当前支持建设银行；银行与卡号末四位须唯一匹配',
  },
] as const
