/*
 * Checks what the page accepts from the shell around it. The tables try validateAppEvent on event
 * details and parseNativeAppEvent on kept texts, in the JSON form and in the older statement form.
 * The last test joins them: a kept text is parsed, dispatched on the window and checked again
 * before a handler hears it.
 */
import { afterEach, expect, test } from 'vitest'
import {
  dispatchPendingAppEvent,
  parseNativeAppEvent,
  subscribeAppEvents,
  validateAppEvent,
  type NativeAppEvent,
} from './app-events'

afterEach(() => delete window.AndroidBridge)

// Fields that are not known, such as amount, are dropped rather than refused, and so is a type the
// keypad does not offer. A missing detail counts as an empty one.
test.each([
  ['app:open_budget', { anything: 1 }, undefined],
  ['app:quick_punch', null, undefined],
  ['app:open_keypad', null, {}],
  ['app:open_keypad', { type: 'INCOME', category: '工资', amount: 5 }, { type: 'INCOME', category: '工资' }],
  ['app:open_keypad', { type: 'TRANSFER', category: '餐饮' }, { category: '餐饮' }],
  ['app:quick_template', { name: '咖啡', template_id: '7' }, { name: '咖啡', template_id: '7' }],
  ['app:switch_tab', 'mine', 'mine'],
  ['app:action_url', 'x'.repeat(4096), 'x'.repeat(4096)],
])('%s may carry %o', (type, detail, accepted) => {
  expect(validateAppEvent(type, detail)).toEqual({ type, detail: accepted })
})

// Here a known field with a wrong value refuses the whole event. The lengths lie one above their
// limits of 256 and 4096, and toString shows that inherited property names are no event types.
test.each([
  ['app:open_keypad', { category: 5 }],
  ['app:open_keypad', { category: 'x'.repeat(257) }],
  ['app:open_keypad', ['INCOME']],
  ['app:quick_template', '咖啡'],
  ['app:switch_tab', 'console'],
  ['app:switch_tab', ['mine']],
  ['app:action_url', ''],
  ['app:action_url', 'x'.repeat(4097)],
  ['app:close', undefined],
  ['toString', undefined],
  [undefined, undefined],
])('%s with %o is refused', (type, detail) => {
  expect(validateAppEvent(type, detail)).toBeUndefined()
})

const older = (inside: string) => `window.dispatchEvent(new CustomEvent(${inside}))`

// In the row with escapes the shell's text holds it\'s \\ here, and reading it takes one backslash
// from each pair.
test.each([
  ['{"version":1,"type":"app:switch_tab","detail":"chart"}', 'chart'],
  [older(`'app:switch_tab', { detail: 'chart' }`), 'chart'],
  [`  ${older(`'app:switch_tab',{detail:"chart"}`)};\n`, 'chart'],
  [older(`'app:open_keypad', { detail: {"type":"INCOME"} }`), { type: 'INCOME' }],
  [older(`'app:action_url', { detail: 'it\\'s \\\\ here' }`), `it's \\ here`],
  [older(`'app:open_budget'`), undefined],
])('the shell keeps %s', (text, detail) => {
  expect(parseNativeAppEvent(text)).toMatchObject({ detail })
})

// The row with 8192 added spaces is refused for its length, which is measured before the text is
// trimmed.
test.each([
  '{"version":2,"type":"app:switch_tab","detail":"chart"}',
  '{"type":"app:switch_tab","detail":"chart"}',
  'null',
  '',
  older(`'app:switch_tab', { detail: 'ch'art' }`),
  older(`'app:action_url', { detail: 'a\\nb' }`),
  older(`'app:open_budget', { detail: alert(1) }`),
  `${older(`'app:open_budget'`)}; alert(1)`,
  older(`'app:open_budget'`) + ' '.repeat(8192),
  // Read in one go, however it is filled.
  older(`'app:open_budget', {${' '.repeat(8000)}x`),
  undefined,
])('%s is no event', (text) => {
  expect(parseNativeAppEvent(text)).toBeUndefined()
})

test('an event that was kept arrives like any other, once and as it was checked', () => {
  // pop hands the text out once, so the second dispatch gets null and returns false.
  const kept = ['{"version":1,"type":"app:open_keypad","detail":{"type":"GIFT","category":"餐饮"}}']
  window.AndroidBridge = { consumePendingAppEvent: () => kept.pop() ?? null }
  const heard: NativeAppEvent[] = []
  const hear = (event: NativeAppEvent) => void heard.push(event)
  const stop = subscribeAppEvents({
    'app:open_budget': hear,
    'app:open_keypad': hear,
    'app:quick_punch': hear,
    'app:quick_template': hear,
    'app:switch_tab': hear,
    'app:action_url': hear,
    'app:show_welcome_intro': hear,
  })
  // A tab that does not exist is dropped before any handler, so it must be missing from heard,
  // like the budget event sent after stop.
  window.dispatchEvent(new CustomEvent('app:switch_tab', { detail: 'console' }))
  expect([dispatchPendingAppEvent(), dispatchPendingAppEvent()]).toEqual([true, false])
  stop()
  window.dispatchEvent(new CustomEvent('app:open_budget'))
  expect(heard).toEqual([{ type: 'app:open_keypad', detail: { category: '餐饮' } }])
})
