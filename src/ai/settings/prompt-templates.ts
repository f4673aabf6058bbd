import type { AssistantSettings } from '@/link/assistant/ai-assistant-settings'

/** What one can begin with, as long as the server has no examples of its own. */
export const TEMPLATES: AssistantSettings['examples'] = [
  { name: '简洁实用', prompt: '先给简洁结论，再列账目依据，建议最多三条。' },
  { name: '家庭预算', prompt: '请重点分析家庭必要支出与可调整支出，缺少预算目标时先询问。' },
  { name: '标签与项目', prompt: '请优先按标签和项目分析。多个标签属于同一笔账时不要重复计算。' },
]

/** What the default prompt says about answering, for those who want to change it a little. */
export const ANSWER_STYLE =
  '先给简短结论，再列关键金额、统计范围和对应的账目依据，把事实和推测分开说。建议最多三条，最容易做到的下一步放在最前面。缺少数据时先问我，不要编造金额或账目。'
