import { onScopeDispose, ref } from 'vue'
import { tellNotCopied, writeClipboard } from './copy-text'

/** For a button that copies a text, and says so itself for a while. */
export function useCopied(duration = 2_000) {
  const isCopied = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  /** Tells whether the text is on the clipboard. */
  async function copy(text: string) {
    if (!(await writeClipboard(text))) {
      void tellNotCopied(text)
      return false
    }
    isCopied.value = true
    clearTimeout(timer)
    timer = setTimeout(() => (isCopied.value = false), duration)
    return true
  }

  return { isCopied, copy }
}
