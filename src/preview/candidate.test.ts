/*
 * Runs the skin preview as a page inside a studio, with a mock in place of the parent window.
 * Requests go in as message events, pass an asynchronous check, and come back as calls of the
 * mock's `postMessage`. Answers therefore have to be waited for, and comparing the whole list also
 * proves which requests got none.
 */
import { effectScope } from 'vue'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { testPackage } from '@/ledger/skins/package/test-packages'
import { useCandidate } from './use-candidate'

const host = { postMessage: vi.fn<(answer: object, origin: string) => void>() }

beforeEach(() => {
  // The one mock serves all tests, so its earlier calls must go.
  host.postMessage.mockClear()
  vi.stubGlobal('parent', host)
  vi.spyOn(console, 'warn').mockReturnValue()
})

function openPreview() {
  // The scope stands in for a component: stopping it runs the clean-up of `useCandidate`. A second
  // stop, after `close`, does nothing.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { theme: scope.run(useCandidate)!, close: () => scope.stop() }
}

const ask = (revision: number, skin: object = testPackage(), safeTop?: number, origin = location.origin) =>
  window.dispatchEvent(
    new MessageEvent('message', {
      source: host as unknown as Window,
      origin,
      data: { type: 'coinquill:skin-preview', package: skin, revision, safeTop },
    }),
  )
const answers = () => host.postMessage.mock.calls.map(([answer]) => answer)
const READY = { type: 'coinquill:skin-preview-ready' }
const rendered = (revision: number) => ({ type: 'coinquill:skin-preview-rendered', revision })

test('of two skins in quick succession only the later one is worn', async () => {
  const { theme } = openPreview()
  ask(1, testPackage({ manifest: { name: '早' } }))
  ask(2, testPackage({ manifest: { name: '晚' } }))
  // Revision 1 is overtaken while it is being checked, so it gets neither a success nor an error.
  await vi.waitFor(() => expect(answers()).toEqual([READY, rendered(2)]))
  expect(theme.value.name).toBe('晚')
  expect(document.documentElement.style.getPropertyValue('--cq-header-bg')).toBe('#16324f')
})

test('a skin that is not in order is refused, and the one before stays', async () => {
  const { theme } = openPreview()
  ask(1, testPackage({ manifest: { name: '静海' } }), 0)
  await vi.waitFor(() => expect(answers()).toContainEqual(rendered(1)))
  ask(2, testPackage({ theme: { headerBg: 'url(https://example.com/a.png)' } }))
  await vi.waitFor(() =>
    expect(answers()).toContainEqual({ type: 'coinquill:skin-preview-error', revision: 2 }),
  )
  expect(theme.value.name).toBe('静海')
})

test('strangers are not heard, and a page that has gone says nothing', async () => {
  const { theme, close } = openPreview()
  ask(1, testPackage(), 0, 'https://elsewhere.example')
  ask(2)
  // Revision 2 was heard, but its check is still running when the page closes, so it is dropped.
  close()
  const { theme: next } = openPreview()
  ask(3)
  await vi.waitFor(() => expect(answers()).toEqual([READY, READY, rendered(3)]))
  expect([theme.value.id, next.value.id]).toEqual(['amber_gold', 'preview'])
})

test.each([
  [0, '0px'],
  [48, '48px'],
  [30, '40px'],
  [undefined, '40px'],
])('a safe area of %s is %s high', async (asked, height) => {
  openPreview()
  ask(1, testPackage(), asked)
  await vi.waitFor(() => expect(answers()).toContainEqual(rendered(1)))
  expect(document.documentElement.style.getPropertyValue('--app-status-bar-height')).toBe(height)
})
