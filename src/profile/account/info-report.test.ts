/*
 * Checks the personal report from storage to text: each test writes notes through the same
 * functions as the application, then reads them back through readPersonalInfo, readProfile or
 * readPerson. All start from an emptied device with one signed-in user.
 */
import { beforeEach, expect, test } from 'vitest'
import { changeProfile, readProfile } from '@/link/people/local-profile'
import { keepOwn } from '@/link/people/own-values'
import { setAuthToken } from '@/link/login/change-login'
import { emptyDevice } from '@/link/test-household'
import { saveEmergencyContact } from './emergency-contact'
import { personalInfoReport, readPersonalInfo } from './info-report'
import { readPerson } from './own-profile'

// The username is a phone number and no phone is given, so the bound phone in the reports comes
// from the username.
beforeEach(async () => {
  emptyDevice()
  await setAuthToken('token-1', { id: 'user-1', username: '13800138000' })
})

const LINES = [
  '导出时间',
  '系统采番 ID',
  '用户昵称',
  '用户性别',
  '绑定手机',
  '绑定微信',
  '常驻气象位置',
  '应急联系方式',
]

const reported = () => {
  const lines = personalInfoReport(readPersonalInfo()).split('\n')
  expect(lines).toHaveLength(18)
  expect(lines.slice(3, 11).map((line) => line.split(': ')[0])).toEqual(LINES)
  return lines.slice(4, 11).map((line) => line.split(': ')[1])
}

test('the report of somebody who has told nothing', () => {
  expect(reported()).toEqual([
    'user-1',
    '禾禾萌友',
    '保密',
    '138****8000',
    '未绑定',
    '成都市 · 龙泉驿区',
    '未设置',
  ])
})

test('the report says what was told, phone numbers without their middle', () => {
  changeProfile({ nickname: '小禾妈妈', gender: '女' })
  changeProfile({ wechat: 'xiaohe' })
  saveEmergencyContact({ relation: '父母', name: '李女士', phone: '13900139000', email: '' })
  keepOwn({ cq_weather_city: '苏州市', cq_weather_district: '高新区(虎丘)' })
  expect(reported()).toEqual([
    'user-1',
    '小禾妈妈',
    '女',
    '138****8000',
    'xiaohe',
    '苏州市 · 高新区(虎丘)',
    '已设置 (父母 · 139****9000)',
  ])
})

// With its hyphen the number has 11 characters, so it is masked: the first three and last four
// stay.
test('a landline is masked like a mobile number', () => {
  saveEmergencyContact({ relation: '父母', name: '李女士', phone: '021-1234567', email: '' })
  expect(readPersonalInfo().contact).toBe('已设置 (父母 · 021****4567)')
})

test('a number without its middle, as former versions noted it, gives way to the account’s', () => {
  changeProfile({ phone: '139****9000' })
  expect(readProfile().phone).toBe('')
})

// The default nickname must not count as typed, and a note cut off in the middle must fall back to
// the account instead of throwing.
test('only a name that was typed takes the place of the account’s', () => {
  changeProfile({ gender: '男' })
  expect(readPerson().name).toBe('138****8000')
  changeProfile({ nickname: '小禾' })
  expect(readPerson().name).toBe('小禾')
  keepOwn({ cq_user_profile: '{"nickname"' })
  expect(readPerson().name).toBe('138****8000')
})
