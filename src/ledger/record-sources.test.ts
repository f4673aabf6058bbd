/*
 * Pins the refs and ids derived from an origin to exact values, because devices that hash
 * differently would book the same thing twice.
 */
import { expect, test } from 'vitest'
import { notificationSource, scheduledSource, sourceTransactionId } from './record-sources'

test('every device derives the same id from the same origin', async () => {
  const source = await scheduledSource('计划1', 'MONTHLY:2024-05')
  expect(source).toEqual({
    type: 'SCHEDULED',
    ref: 'schedule:6ad0af7764b68d687655ab1d8f443248ddb3158d2647f4975863d76aed282a35',
  })
  expect(await sourceTransactionId('b1', source)).toBe('a61590e8-7e3b-52e5-067d-7daf60f36863')
  // The book is part of the hashed values, so the same plan and period gives another id there.
  expect(await sourceTransactionId('b2', source)).not.toBe('a61590e8-7e3b-52e5-067d-7daf60f36863')
})

test('a capture names its app and its event', async () => {
  expect((await notificationSource('WECHAT', 'n-1')).ref).toMatch(/^notification:[\da-f]{64}$/)
  // Without an event id, all captures of one app would share a single ref.
  await expect(notificationSource('WECHAT', '')).rejects.toThrow('缺少来源事件标识')
})
