/*
 * Edits the custom prompt for the assistant. It starts from the settings that can be read at once,
 * takes over the loaded ones when they arrive, and saves only on request. `status` then tells
 * either the failure or when the new prompt takes effect.
 */
import { ref, shallowRef, watch } from 'vue'
import {
  loadAssistantSettings,
  readAssistantSettings,
  saveAssistantPrompt,
  type AssistantSettings,
} from '@/link/assistant/ai-assistant-settings'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'

/** How the person wants to be answered. `initialDraft` is an offer: nothing is saved before they say so. */
export function usePromptSettings(initialDraft: string | undefined, onSaved: () => void) {
  const { answer: told } = useAnswer(loadAssistantSettings)
  const { busy: saving, failure, attempt } = useDeed({ inPlace: true })
  const settings = shallowRef(readAssistantSettings())
  const draft = ref(initialDraft ?? settings.value.custom_prompt)
  const status = ref('')

  watch(told, (now) => {
    if (!now) return
    // Compared before `settings` is renewed, to tell whether the person has typed. With 'A' stored
    // and 'A' in the draft, a loaded 'B' replaces it; a draft of 'A!' stays.
    if (draft.value === settings.value.custom_prompt) draft.value = now.custom_prompt
    settings.value = now
  })

  async function save() {
    status.value = ''
    const isSaved = await attempt('保存失败，请重试', async () => {
      settings.value = await saveAssistantPrompt(draft.value)
    })
    // On success `settings` already holds the answer to the save, so the message fits the new
    // state.
    status.value = isSaved ? tellWhenItCounts(settings.value) : failure.value
    if (isSaved) onSaved()
  }

  return { settings, draft, status, saving, save }
}

function tellWhenItCounts({ pending, has_model, is_paused }: AssistantSettings): string {
  // Goes first: a prompt that has not reached the server cannot count yet, whatever the other
  // flags say.
  if (pending) return '已保存在本机，联网后自动同步；同步完成后用于 AI 对话。'
  if (is_paused) return '已保存。AI 恢复后，回答会照它来。'
  return has_model ? '已保存，将用于下一次 AI 对话。' : '已保存。服务器接上 AI 模型后，回答会照它来。'
}
