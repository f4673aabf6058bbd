/*
 * Lets operators edit the system prompt and the quick questions of the chat, the latter as JSON
 * text in a plain field. On loading, the list is written out as text; on saving, `readList` turns
 * it back, and only a readable list or an empty field goes on to the server.
 */
import { ask } from '@/link/requests/ask'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { useSettingsForm } from '../../use-settings-form'

const NO_LIST =
  '常用快捷词格式必须是合法的 JSON 数组，例如：[{"icon":"📊","label":"{{current_month}}月分析","prompt":"分析{{current_period}}支出"}]'

/** How everybody is answered who has not said how, and what the chat offers to ask. */
export function usePrompts() {
  const asked = useAnswer(() => ask('GET /api/v1/admin/ai/prompts', {}, '获取提示词配置失败'))
  const { form: editingAiPrompts, load } = useSettingsForm(asked, ({ system_prompt, quick_chips }) => ({
    system_prompt,
    quick_chips_text: JSON.stringify(quick_chips, null, 2),
  }))
  const { busy: savingAiPrompts, attempt } = useDeed({ icon: '⚠️' })

  async function handleSaveAiPrompts() {
    const { system_prompt, quick_chips_text } = editingAiPrompts.value!
    // Three outcomes: undefined for an empty field, null for text that is no list, otherwise the
    // list.
    const quick_chips = quick_chips_text.trim() ? readList(quick_chips_text) : undefined
    // This leaves before `attempt`, so nothing is sent and the text stays for correcting.
    if (quick_chips === null) return showAppAlert(NO_LIST, 'JSON格式错误', '⚠️')
    const save = async () => {
      const body = { system_prompt: system_prompt.trim(), quick_chips }
      await ask('POST /api/v1/admin/ai/prompts', { body }, '更新提示词配置失败')
      void showAppAlert('AI 提示词配置已保存，将用于下一次请求。', '保存成功', '✅')
    }
    await attempt('错误', save, '保存提示词失败')
  }

  return { editingAiPrompts, failure: asked.failure, load, savingAiPrompts, handleSaveAiPrompts }
}

/** What stands in the list is for the server to judge. */
function readList(text: string) {
  try {
    const list: unknown = JSON.parse(text)
    // Valid JSON is not enough: `{"label":"x"}` parses and still gives null, while `[]` passes.
    return Array.isArray(list) ? list : null
  } catch {
    return null
  }
}
