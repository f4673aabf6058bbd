/*
 * Taps the mounted companion under a fake clock and checks the line and the picture after the
 * waits. Vitest's fake clock covers Date too, so advancing it also moves the pause measured
 * between taps. The theme comes from the skin catalogue, and a skin without a companion must
 * render no image.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import InteractiveCharacter from './InteractiveCharacter.vue'
import { MASCOT_LINES } from './mascot'
import { resolveSkin } from '../skins/skins'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('each tap says the next line and runs through the pictures once; hasty taps don’t count', async () => {
  const theme = resolveSkin('omni_boy')
  const companion = mount(InteractiveCharacter, { props: { theme, scene: 'asset' } })
  const tap = () => companion.get(`[aria-label="${theme.name}"]`).trigger('click')
  const picture = () => companion.get('img').attributes('src')

  await tap()
  vi.advanceTimersByTime(300)
  await tap()
  expect(companion.emitted('interact')).toHaveLength(1)
  expect(companion.text()).toContain(MASCOT_LINES.asset[1])
  expect(picture()).toBe(theme.frames![2])

  await vi.advanceTimersByTimeAsync(300)
  expect(picture()).toBe(theme.characterAvatar)
  await tap()
  await vi.advanceTimersByTimeAsync(500)
  await tap()
  expect(companion.text()).toContain(MASCOT_LINES.asset[0])
  await vi.advanceTimersByTimeAsync(3200)
  expect(companion.text()).not.toContain(MASCOT_LINES.asset[0])
})

test('other skins have no companion', () => {
  const companion = mount(InteractiveCharacter, { props: { theme: resolveSkin('amber_gold') } })
  expect(companion.find('img').exists()).toBe(false)
})
