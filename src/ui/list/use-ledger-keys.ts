/*
 * Handles the keyboard for a list in which only some rows exist as elements. A key is turned into
 * a target record from the full list of rows; `focusedKey` then makes that row drawn, and after
 * Vue's update the focus is moved to it. The focus handlers keep `focusedKey` in step when the
 * focus moves by other means, and clear it when the focus leaves the list.
 */
import { nextTick, type Ref } from 'vue'
import type { LedgerListRow } from './ledger-window'

const FOCUSABLE = [
  'button:enabled',
  'a[href]',
  'input:enabled',
  'select:enabled',
  'textarea:enabled',
  '[tabindex]:not([tabindex="-1"])',
].join()
const WRITING = 'input, textarea, select'

interface LedgerKeys {
  list: Readonly<Ref<HTMLElement | null>>
  rows: Readonly<Ref<readonly LedgerListRow[]>>
  /** The row that has the focus: it is drawn wherever it is. */
  focusedKey: Ref<string>
  measureView: () => void
}

/** Moves the focus from record to record, also to those that are not drawn. */
export function useLedgerKeys({ list, rows, focusedKey, measureView }: LedgerKeys) {
  async function onKeydown(event: KeyboardEvent) {
    const { target, key, shiftKey } = event
    if (event.altKey || event.ctrlKey || event.metaKey || !(target instanceof HTMLElement)) return
    // In a field the arrows, Home and End move the caret, so they are left alone.
    if (target.matches(WRITING) || target.isContentEditable) return
    const element = rowElementOf(target)
    if (!element) return

    const row = itemToFocus(key, shiftKey, target, element)
    if (!row) return
    // Only when there is a record to go to; otherwise the browser's own handling stands, so Tab
    // can leave the list at its ends.
    event.preventDefault()
    focusedKey.value = row.key
    // The row may not exist until Vue has drawn it for the new key, so the order of these steps
    // matters.
    await nextTick()
    // Shift+Tab enters the row at its last control, as going backwards would.
    focusRow(row.key, key === 'Tab' && shiftKey)
  }

  function itemToFocus(key: string, backwards: boolean, target: HTMLElement, element: HTMLElement) {
    const index = rows.value.findIndex((row) => row.key === element.dataset.ledgerKey)
    const next = () => rows.value.slice(index + 1).find(isItem)
    const previous = () => rows.value.slice(0, index).reverse().find(isItem)
    if (key === 'ArrowDown') return next()
    if (key === 'ArrowUp') return previous()
    if (key === 'Home') return rows.value.find(isItem)
    if (key === 'End') return rows.value.slice().reverse().find(isItem)
    if (key !== 'Tab') return undefined

    const inside = focusableIn(element)
    // Tab is taken over only at the edge of a row; between controls inside it the browser moves
    // the focus. A row without controls counts as its own edge.
    if (target !== (inside.at(backwards ? 0 : -1) ?? element)) return undefined
    return backwards ? previous() : next()
  }

  function focusRow(key: string, atItsEnd: boolean) {
    const element = list.value?.querySelector<HTMLElement>(`[data-ledger-key="${CSS.escape(key)}"]`)
    if (!element) return
    const inside = focusableIn(element)
    // Without a tabindex a plain element cannot take the focus; -1 allows it from code without
    // adding a Tab stop.
    if (!inside.length) element.tabIndex = -1
    const target = inside.at(atItsEnd ? -1 : 0) ?? element
    // Scrolling is left to the next call, which moves no further than needed.
    target.focus({ preventScroll: true })
    element.scrollIntoView({ block: 'nearest' })
    measureView()
  }

  function onFocusin({ target }: FocusEvent) {
    const key = rowElementOf(target as HTMLElement)?.dataset.ledgerKey
    if (key) focusedKey.value = key
  }

  async function onFocusout() {
    // While `focusout` runs, the next element does not have the focus yet. Waiting keeps the key
    // when the focus only moves within the list.
    await nextTick()
    if (!list.value?.contains(document.activeElement)) focusedKey.value = ''
  }

  return { onKeydown, onFocusin, onFocusout }
}

/**
 * Headers are never a target, so moving past the last record of a day lands on the next day's
 * first one.
 */
const isItem = (row: LedgerListRow) => row.kind === 'item'

const rowElementOf = (element: HTMLElement) => element.closest<HTMLElement>('[data-ledger-key]')

const focusableIn = (element: HTMLElement) => [...element.querySelectorAll<HTMLElement>(FOCUSABLE)]
