import { watch } from 'vue'

/**
 * The key under which the server books what a sheet sends. It stays until there is an answer or the content changes, so
 * that a second press after a lost answer is no second purchase.
 */
export function useOnceKey(content: () => unknown) {
  let key = ''
  const renewKey = () => (key = '')
  watch(() => JSON.stringify(content()), renewKey, { flush: 'sync' })
  return { getKey: () => (key ||= crypto.randomUUID()), renewKey }
}
