import { ref } from 'vue'
import { nextTurn } from '@/base/slices'

/** Becomes true a turn later: what can wait until then an old phone draws in a task of its own. */
export function useLater() {
  const isDue = ref(false)
  void nextTurn().then(() => (isDue.value = true))
  return isDue
}
