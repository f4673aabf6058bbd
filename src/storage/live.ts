import { computed, shallowRef, type ComputedRef } from 'vue'
import { deepEqual } from '@/base/deep-equal'

const changes = shallowRef(0)
let isTold = false

/** For whoever holds a part of the ledger, after changing it: screens hear of it once, however often it is told. */
export function tellChange() {
  if (isTold) return
  isTold = true
  queueMicrotask(() => {
    isTold = false
    changes.value++
  })
}

/**
 * What a reading finds on this device: now, and after each change of the ledger or of whatever reactive the reading
 * looks at. An answer equal to the last one is no news. As long as nobody looks, nothing is read.
 */
export function live<T>(read: () => T): ComputedRef<T> {
  return computed<T>((former) => {
    void changes.value
    const found = read()
    return deepEqual(former, found) ? former! : found
  })
}
