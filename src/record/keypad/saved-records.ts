import { computed, shallowRef } from 'vue'
import type { RecordDraft } from './record-draft'

/**
 * Lets people go on typing while a record is on its way to the disk: the first thing they do begins the next one on the
 * same keypad. A record that could not be saved comes back, and what was begun meanwhile waits behind it.
 */
export function useSavedRecords(draft: RecordDraft, clear: () => void) {
  /** The record on the keypad as it was handed over, until another one takes its place. */
  const handedOver = shallowRef<RecordDraft>()
  const waiting: RecordDraft[] = []

  function handOver(): RecordDraft {
    handedOver.value = { ...draft }
    return handedOver.value
  }

  function makeRoom() {
    if (!handedOver.value) return
    handedOver.value = undefined
    clear()
  }

  function takeBack(failed: RecordDraft) {
    if (handedOver.value !== failed) {
      if (!handedOver.value) waiting.push({ ...draft })
      Object.assign(draft, failed)
    }
    handedOver.value = undefined
  }

  /** Shows the record that waits behind this one, if there is any. */
  function turnToWaiting(): boolean {
    const next = waiting.pop()
    if (!next) return false
    handedOver.value = undefined
    Object.assign(draft, next)
    return true
  }

  /** Tells whether the keypad has nothing more to do once this record is saved. */
  const isLast = (saved: RecordDraft) => handedOver.value === saved && !turnToWaiting()

  return {
    isOnItsWay: computed(() => handedOver.value !== undefined),
    handOver,
    makeRoom,
    takeBack,
    turnToWaiting,
    isLast,
  }
}
