/*
 * Checks the sums for the preview phone's size and scale, and the exchange of messages between the
 * studio and the page on that phone. The page is a stub that records what is posted to it, and the
 * test speaks in its name.
 */
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { expect, onTestFinished, test, vi } from 'vitest'
import { testPackage } from '@/ledger/skins/package/test-packages'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { OWN_SIZE, scaleFor, sizeFrom } from './devices'
import type { PreviewRequest } from './preview-messages'
import { usePreviewPage } from './use-preview-page'

test.each([
  ['', 393],
  ['wide', 393],
  [100, 280],
  [411.6, 412],
  [5000, 900],
])('a width of %j is %i', (typed, width) => expect(sizeFrom(typed, OWN_SIZE.width)).toBe(width))

// The edges take 16 pixels, so 300 leaves 284 for a screen of 390. With 50 only 34 would be left,
// and the floor of 100 counts instead.
test.each([
  [300, 284 / 390],
  [2000, 1],
  [50, 100 / 390],
])('in %i pixels the phone is drawn %f times as large', (room, scale) =>
  expect(scaleFor(room, 390)).toBe(scale),
)

test('only what the page says about the newest request counts', async () => {
  const page = { postMessage: vi.fn<(request: PreviewRequest, origin: string) => void>() }
  const frame = shallowRef({ contentWindow: page } as unknown as HTMLIFrameElement)
  const safeTop = ref(40)
  const skin = await validateSkinPackage(testPackage())
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { isShown, failure, send } = scope.run(() => usePreviewPage(frame, () => skin, safeTop))!
  const say = (kind: string, revision?: number, origin = location.origin) =>
    window.dispatchEvent(
      new MessageEvent('message', {
        source: page as unknown as Window,
        origin,
        data: { type: `coinquill:skin-preview-${kind}`, revision },
      }),
    )

  // The ready message already sends request 1, and the call after it sends request 2, so an answer
  // to 1 is out of date.
  say('ready')
  send()
  say('rendered', 1)
  expect(isShown.value).toBe(false)
  // The right number from another origin must not count.
  say('rendered', 2, 'https://elsewhere.example')
  expect(isShown.value).toBe(false)
  say('rendered', 2)
  expect(isShown.value).toBe(true)

  safeTop.value = 48
  // The watcher runs with Vue's next flush, not at the assignment.
  await nextTick()
  expect(page.postMessage).toHaveBeenLastCalledWith(
    { type: 'coinquill:skin-preview', package: skin, safeTop: 48, revision: 3 },
    location.origin,
  )
  expect(isShown.value).toBe(false)
  say('error', 3)
  expect(failure.value).toBe('预览校验失败，请重新导入皮肤包')
})
