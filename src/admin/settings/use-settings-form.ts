import { ref, watch } from 'vue'
import type { useAnswer } from '@/ui/use-answer'

/**
 * A form with what the server holds. There is none before one read has succeeded, so that nothing can be saved over what
 * nobody has seen. `load` fills it anew; an answer that comes by itself leaves what is being typed.
 */
export function useSettingsForm<Told, Form>(
  { answer, again }: Pick<ReturnType<typeof useAnswer<Told>>, 'answer' | 'again'>,
  formOf: (told: Told) => Form,
) {
  const form = ref<Form>()

  const fill = () => {
    if (answer.value) form.value = formOf(answer.value)
  }
  watch(answer, () => form.value ?? fill())

  async function load() {
    if (await again()) fill()
  }

  return { form, load }
}
