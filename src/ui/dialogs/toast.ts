import { reactive, readonly } from 'vue'

const SHOWN_FOR = 2600
/** A long sentence stays until it can have been read. */
const READING_A_CHARACTER = 150

const state = reactive({ visible: false, message: '' })
let hiding: ReturnType<typeof setTimeout> | undefined

/** The one toast of the page, wherever it is drawn. */
export const toast = readonly(state)

export function showToast(message: string) {
  clearToast()
  Object.assign(state, { visible: true, message })
  hiding = setTimeout(clearToast, Math.max(SHOWN_FOR, message.length * READING_A_CHARACTER))
}

export function clearToast() {
  clearTimeout(hiding)
  Object.assign(state, { visible: false, message: '' })
}
