import { onMounted, ref, shallowRef } from 'vue'
import {
  loadAssistantSettings,
  readAssistantSettings,
  saveAssistantPrompt,
  type AssistantSettings,
} from '@/link/assistant/ai-assistant-settings'
import { useRequest } from '@/ui/use-request'

/** How the person wants to be answered. `initialDraft` is an offer: nothing is saved before they say so. */
export function usePromptSettings(initialDraft: string | undefined, onSaved: () => void) {
  const loading = useRequest()
  const saving = useRequest()
  const settings = shallowRef(readAssistantSettings())
  const draft = ref(initialDraft ?? settings.value.custom_prompt)
  const status = ref('')

  const load = () =>
    loading.ask(async (current) => {
      const shownFirst = draft.value
      settings.value = await current(loadAssistantSettings())
      const isUntouched = !initialDraft && draft.value === shownFirst
      if (isUntouched) draft.value = settings.value.custom_prompt
    })

  async function save() {
    status.value = ''
    const isSaved = await saving.act(async (current) => {
      settings.value = await current(saveAssistantPrompt(draft.value))
    }, '保存失败，请重试')
    status.value = isSaved ? tellWhenItCounts(settings.value) : saving.failure.value
    if (isSaved) onSaved()
  }

  onMounted(load)

  return { settings, draft, status, saving: saving.busy, save }
}

function tellWhenItCounts({ pending, has_model }: AssistantSettings): string {
  if (pending) return '已保存在本机，联网后自动同步；同步完成后用于 AI 对话。'
  return has_model ? '已保存，将用于下一次 AI 对话。' : '已保存。服务器接上 AI 模型后，回答会照它来。'
}
