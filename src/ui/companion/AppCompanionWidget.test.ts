/*
 * Mounts the companion and drives it by taps, with fake timers and a replaced matchMedia that says
 * whether there is room. What a test sees is read from the rendered text, titles and styles, not
 * from the component's inner state.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resolveSkin } from '../skins/skins'
import AppCompanionWidget from './AppCompanionWidget.vue'

const theme = resolveSkin('omni_boy')
/**
 * The mock reads this at each call, so a test sets it before mounting.
 */
let hasRoom = true

beforeEach(() => {
  vi.useFakeTimers()
  // The folded state survives a new mount, so a leftover from one test would change how the next
  // one starts.
  localStorage.clear()
  hasRoom = true
  vi.spyOn(window, 'matchMedia').mockImplementation(() => ({ matches: hasRoom }) as MediaQueryList)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function show(props = {}) {
  const companion = mount(AppCompanionWidget, { props: { theme, hasActiveModal: false, ...props } })
  return {
    companion,
    tap: () => companion.get(`[alt="${theme.name}"]`).trigger('click'),
    // The badge of the skin in the text is taken as the sign that the bubble is open.
    speaks: () => companion.text().includes(theme.exclusiveBadge!),
    isFolded: () => companion.find('[title="展开角色"]').exists(),
  }
}

test('it speaks when it is tapped, and leads to other skins', async () => {
  // Fixes the random choice, so that the sentence expected below is the one spoken.
  vi.spyOn(Math, 'random').mockReturnValue(0.7)
  const { companion, tap, speaks } = show()
  await tap()
  expect(companion.text()).toContain('点击气泡可以打开个性装扮中心换装哦')
  await companion.get('button').trigger('click')
  expect(companion.emitted('open-dress')).toHaveLength(1)
  // Moves the fake clock on, after which the bubble has closed by itself.
  await vi.advanceTimersByTimeAsync(3500)
  expect(speaks()).toBe(false)
})

test('tucked away it comes out at a tap and speaks at the next one, and stays so after a reload', async () => {
  const { companion, tap, speaks } = show()
  await tap()
  await companion.get('[title="贴边收起"]').trigger('click')
  expect(speaks()).toBe(false)

  // A second mount stands in for the reload: localStorage is kept, while the component starts
  // afresh.
  const later = show()
  expect(later.isFolded()).toBe(true)
  await later.tap()
  expect([later.isFolded(), later.speaks()]).toEqual([false, false])
  await later.tap()
  expect(later.speaks()).toBe(true)
})

test('on a phone it stands on the page only until the page is touched', async () => {
  hasRoom = false
  const { companion, tap, isFolded } = show()
  expect(isFolded()).toBe(true)
  await tap()
  expect(isFolded()).toBe(false)
  // The widget is not attached to the document, so this touch on the body comes from outside it.
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  await companion.vm.$nextTick()
  expect(isFolded()).toBe(true)
})

test('a dialog hides it, and other skins have none', async () => {
  const { companion } = show()
  await companion.setProps({ hasActiveModal: true })
  // The section is still found, so a dialog only hides it; a skin that is not exclusive removes it
  // altogether.
  expect(companion.get('section').element.style.display).toBe('none')
  await companion.setProps({ hasActiveModal: false, theme: { ...theme, isExclusive: false } })
  expect(companion.find('section').exists()).toBe(false)
})
