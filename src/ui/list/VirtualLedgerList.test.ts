/*
 * Mounts the real list in the document and checks how many records are drawn and where the keys
 * take the focus. The buttons in the slots carry the record ids as text, so the focused element
 * tells which record is reached. The list is attached to the body because focus works only there,
 * and the body is emptied after each test.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import type { DayGroup, TransactionRow } from '@/ledger/types'
import VirtualLedgerList from './VirtualLedgerList.vue'

function mountList(count: number) {
  const items = Array.from({ length: count }, (_, index) => ({ id: `r${index + 1}` }) as TransactionRow)
  // The first day holds just two records, so going from r2 to r3 crosses a header.
  const days = [
    { date_str: '2027-01-02', items: items.slice(0, 2) },
    { date_str: '2027-01-01', items: items.slice(2) },
  ] as DayGroup[]
  const wrapper = mount(VirtualLedgerList, {
    props: { days },
    slots: {
      header: ({ day }) => h('p', day.date_str),
      default: ({ item }) => h('button', String(item.id)),
    },
    attachTo: document.body,
  })
  const press = async (key: string) => {
    // The key is sent to the button of the focused record, so something in the list must have the
    // focus first.
    await wrapper
      .find(`[data-ledger-row="${document.activeElement!.textContent}"] button`)
      .trigger('keydown', { key })
    return document.activeElement!.textContent
  }
  return { wrapper, press, drawn: () => wrapper.findAll('[role=listitem]').length }
}

afterEach(() => (document.body.innerHTML = ''))

test('up to 80 records are all drawn, those in view first; of more only those near the view', async () => {
  const short = mountList(80)
  expect(short.drawn()).toBeLessThan(40)
  // The rest arrives in batches over later turns, so the full count has to be waited for.
  await vi.waitFor(() => expect(short.drawn()).toBe(80))
  expect(short.wrapper.attributes('data-virtualized')).toBe('false')
  const long = mountList(81)
  expect(long.drawn()).toBeLessThan(40)
  expect(long.wrapper.attributes('data-virtualized')).toBe('true')
  // Assistive technology is told the number of all records, not of those drawn.
  expect(long.wrapper.get('[role=listitem]').attributes('aria-setsize')).toBe('81')
})

test('the keys lead through the records, past headers and to the ends', async () => {
  const { wrapper, press } = mountList(500)
  wrapper.get('button').element.focus()
  expect(await press('ArrowDown')).toBe('r2')
  expect(await press('ArrowDown')).toBe('r3')
  // r500 is far outside the drawn rows, so it must be drawn before it can take the focus.
  expect(await press('End')).toBe('r500')
  expect(await press('ArrowDown')).toBe('r500')
  expect(await press('ArrowUp')).toBe('r499')
  expect(await press('Home')).toBe('r1')
})
