const PERIOD = '[本上当每][月周年日]|今日|昨日|累计|总计|合计|汇总|月度|年度|\\d{1,2}月|\\d{4}年\\d{1,2}月'
const WHAT = '收入|支出|收款|消费|结余|余额|资产|收支'
const SUMMARY = new RegExp(`^(?:${PERIOD})?总?(?:${WHAT})(?:总额|合计|汇总|统计|金额)?[\\d.]*$`)

/** Whether a text is the sum of a time, like `本月支出：¥1,234.00`, and no payment. */
export const isSummaryAmountText = (text: string) => SUMMARY.test(text.replace(/[\s：:¥￥,，]/g, ''))

/** What is said of money that stays one's own, or that has not arrived. */
const transferLikePhrases =
  '预计2小时内到账 预计次日到账 预计到账 正在处理 处理中 转出申请 提现申请 申请已提交 转出成功 提现成功 转出到银行卡 ' +
  '转入余额宝 转入零钱通 余额宝转出 零钱通转出 基金买入 基金转出 转入理财 理财转出'

/** Whether a text tells of such money, or has one of the words that the user wants to hear nothing of. */
export function isTransferLikeText(text: string, unwanted: string[] = []): boolean {
  const words = text.toLowerCase()
  return [...unwanted, ...transferLikePhrases.split(' ')].some(
    (word) => word && words.includes(word.toLowerCase()),
  )
}
