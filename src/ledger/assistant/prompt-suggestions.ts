import { deviceDate } from '../calendar'
import { monthAfter, monthOf } from '../dates'

/** A message that is sent with a tap. */
export interface AIQuickChip {
  icon: string
  label: string
  prompt: string
}

/** What the assistant offers until the server has said more. The months are those of the device. */
export function aiPromptSuggestions(date = new Date()): AIQuickChip[] {
  const month = monthOf(deviceDate(date))
  const former = monthAfter(month, -1)
  return [
    {
      icon: '📊',
      label: `${month} 收支分析`,
      prompt: `请分析 ${month} 的实际收支，没有记录时请明确说明。`,
    },
    { icon: '↔️', label: '上月收支', prompt: `请分析 ${former} 的收入、支出和结余。` },
    {
      icon: '🩺',
      label: '本月财务体检',
      prompt: `请根据 ${month} 的实际账目做财务体检，给出有依据的建议。`,
    },
    {
      icon: '📝',
      label: '自然语言记账示例',
      prompt: '如何用一句话记账？请给出填写模板，先不要生成或保存实际账目。',
    },
  ]
}
