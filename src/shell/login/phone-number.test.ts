import { expect, test } from 'vitest'
import { isPhone, loginName, maskAccount, normalizePhone } from './phone-number'

test.each([
  ['13800138000', '13800138000'],
  ['138 0013 8000', '13800138000'],
  ['+86 138-0013-8000', '13800138000'],
  ['(86)13800138000', '13800138000'],
  ['8613800138000', '13800138000'],
  ['86138001380', '86138001380'],
])('the phone number %s is %s', (typed, number) => {
  expect(normalizePhone(typed)).toBe(number)
  expect(isPhone(number)).toBe(true)
})

test.each(['1380013800', '138001380001', '1380013800a', ''])('%s is no phone number', (typed) => {
  expect(isPhone(normalizePhone(typed))).toBe(false)
})

test.each([
  [' +86 138 0013 8000 ', '13800138000'],
  ['138-0013-8000', '13800138000'],
  [' xiao-he ', 'xiao-he'],
  ['23800138000', '23800138000'],
  ['86 books', '86 books'],
])('who types the account %s signs in as %s', (typed, name) => {
  expect(loginName(typed)).toBe(name)
})

test('a phone number is shown in part, a name in full', () => {
  expect(maskAccount('13800138000')).toBe('138****8000')
  expect(maskAccount('xiaohe')).toBe('xiaohe')
})
