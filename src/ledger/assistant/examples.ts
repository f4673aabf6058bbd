import type { AIQuickChip } from './prompt-suggestions'

// What our screens offer to say to the assistant. Each of these gets a real answer.

/** The chips of the small chat. */
export const QUICK_PROMPTS: AIQuickChip[] = [
  {
    icon: '🥩',
    label: '朋友聚餐 156 元',
    prompt: '昨晚和朋友吃烤肉 AA 制花了 156 元，微信支付',
  },
  { icon: '💰', label: '发季度奖金 8000 元', prompt: '今天收到季度绩效奖金 8000 元，入账招商银行' },
  { icon: '🛒', label: '超市日用 89.5 元', prompt: '下午在超市采购日用品 89.5 元，支付宝付款' },
  { icon: '🩺', label: '本月财务健康体检', prompt: '帮我做一次本月财务健康诊断与支出分析' },
  { icon: '💡', label: '3条智能省钱建议', prompt: '请根据我近期的消费结构给出 3 条切实可行的省钱建议' },
]

/** What its greeting quotes. */
export const GREETING_EXAMPLES = [
  '昨晚和朋友吃烤肉花了 128 元，微信支付',
  '收到季度奖金 6500 元，存进招商银行',
  '在超市买日用品 89.5 元，支付宝付款',
  '帮我看看本月的财务健康和支出情况',
]

/** The example questions of the help, one for each ability in its order. */
export const ABILITY_EXAMPLES = [
  '请对比本月与上月的收入、支出和结余，说明主要变化和统计范围。',
  '请列出本月的大额支出和关键明细，并计算去掉最大一笔后的日均支出。',
  '请统计本月标签「市二医院」的支出并列出关键明细，没有匹配的账目时请明确说明。',
  '请生成一笔草稿：今天餐饮支出 88 元，微信支付，入账前由我核对。',
]

/** Questions that lead on, as the help suggests them. */
export const FOLLOW_UP_EXAMPLES = [
  '为什么这个月支出偏高？',
  '去掉最大一笔后，日均花多少？',
  '支出主要集中在哪一周？',
]

/** Sentences for one or for several records, by the screen or the voice that takes them. */
export const RECORD_EXAMPLES = {
  chat: '买麦当劳25元、打车15.8元',
  review: '今天中午和同事吃火锅 120 元，下午便利店买咖啡 15 元',
  program: '中午在肯德基吃了 39.5 元用微信支付',
  siri: '嘿 Siri，禾禾记账午餐 28 元',
  celia: '小艺小艺，帮我禾禾记账打车 45 元',
}
