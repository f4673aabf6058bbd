/*
 * Pins down how release titles and notes are reworded for readers, and which releases a device
 * lists. The tables pair raw texts with the expected ones, including empty and missing input.
 */
import { expect, test } from 'vitest'
import type { AppVersionRecord } from '@/protocol/releases'
import { cleanReleaseNotes, cleanReleaseTitle, selectReleases } from './release-texts'

// The version given is 2.0.136. It fills in when nothing else is left of a title; a number such as
// 2.5 within the text stays.
test.each([
  ['禾禾记账 Android 正式版 v2.0.136', 'v2.0.136 体验优化与更新'],
  ['禾禾记账鸿蒙 HarmonyOS 专版 (v2.0.130) 桌面卡片', '桌面卡片'],
  ['禾禾记账通用 Android 正式版 2.1 支持 12 种皮肤', '支持 12 种皮肤'],
  ['禾禾记账 通用 Android 双端正式版 (v2.0.136)', '禾禾记账 通用 Android 双端正式版'],
  ['2.0.136 通用 提速 2.5 倍', '提速 2.5 倍'],
  ['', 'v2.0.136 功能体验优化'],
  [null, 'v2.0.136 功能体验优化'],
  ['禾禾记账更好用', '禾禾记账更好用'],
])('the title "%s" reads "%s"', (title, text) => expect(cleanReleaseTitle(title, '2.0.136')).toBe(text))

test.each([
  ['修复闪退 (BUG-12)。', '修复闪退。'],
  ['【FEAT-3】新的徽章', '新的徽章'],
  ['后端接口更快 (Docker 20)', '系统服务更快'],
  ['更快\n  ALTER TABLE x\n\nSQLite 数据库更稳', '更快\n\n本地数据中心更稳'],
  ['Peer Transaction 与 FastAPI', '对账关联 与 云端服务'],
  [undefined, ''],
])('the notes "%s" read "%s"', (notes, text) => expect(cleanReleaseNotes(notes)).toBe(text))

// 'V5' repeats 'v5' in another case and shows on neither device. An empty platform shows on both,
// `hyperos` only on Android.
test('each version shows once, to the devices that it is for', () => {
  const releases = [
    [5, 'v5', 'harmonyos'],
    [5, 'v5', 'android'],
    [4, 'V5', 'all'],
    [4, 'v4', 'windows'],
    [3, 'v3', 'hyperos'],
    [2, 'v2', ''],
    [1, 'v1', 'ios'],
  ].map(
    ([version_code, version_name, platform]) =>
      ({ version_code, version_name, platform }) as AppVersionRecord,
  )
  const shownOn = (device: 'android' | 'harmonyos') =>
    selectReleases(releases, device).map(({ version_code, platform }) => [version_code, platform])
  expect(shownOn('android')).toEqual([
    [5, 'android'],
    [3, 'hyperos'],
    [2, ''],
  ])
  expect(shownOn('harmonyos')).toEqual([
    [5, 'harmonyos'],
    [2, ''],
  ])
})
