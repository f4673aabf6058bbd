export interface AIPromptVariable {
  name: string
  description: string
  /** On 8 October 2026. */
  example: string
}

/** What prompts and suggested questions can mention between double braces. It is filled in when someone asks. */
export const AI_PROMPT_VARIABLES: AIPromptVariable[] = [
  { name: 'today', description: '当前北京时间日期', example: '2026-10-08' },
  { name: 'current_year', description: '当前年份', example: '2026' },
  { name: 'current_month', description: '当前月份，不补零', example: '10' },
  { name: 'current_period', description: '当前年月（推荐用于完整提问）', example: '2026-10' },
  { name: 'previous_year', description: '上个月所在年份，跨年自动回退', example: '2026' },
  { name: 'previous_month', description: '上个月份，不补零', example: '9' },
  { name: 'previous_period', description: '上个月的完整年月', example: '2026-09' },
  { name: 'last_year', description: '去年年份', example: '2025' },
  { name: 'last_year_period', description: '去年同月的完整年月', example: '2025-10' },
  { name: 'book_name', description: '当前授权账本名称', example: '日常账本' },
  { name: 'currency', description: '当前账本币种', example: 'CNY' },
  { name: 'latest_period', description: '最近有收支记录的年月，空账本回退本月', example: '2026-09' },
  { name: 'top_category', description: '最近 500 笔收支明细中的常用分类', example: '餐饮' },
  { name: 'top_tag', description: '最近 500 笔收支明细中的常用标签', example: '出差' },
]
