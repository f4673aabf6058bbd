/*
 * Tables of server bodies and the sentence a person should read for each, first for the body
 * alone, then together with the HTTP status.
 */
import { describe, expect, test } from 'vitest'
import { formatApiError, responseErrorMessage } from './api-errors'

// A `detail` that is present wins even when it is null: the message beside it is not read and the
// fallback appears.
test.each([
  [undefined, '操作失败'],
  ['维护中', '维护中'],
  [{ detail: '余额不足' }, '余额不足'],
  [{ detail: null, message: '不会读到' }, '操作失败'],
  [{ message: '人数已满' }, '人数已满'],
  [{ error: { code: 'FULL', message: '空间已满' } }, '空间已满'],
  [{ detail: { detail: { message: '层层包裹' } } }, '层层包裹'],
  [{ detail: { code: 'FULL' } }, '{"code":"FULL"}'],
  [{ detail: 42 }, '42'],
  [
    {
      detail: [
        { loc: ['body', 'phone'], msg: 'Field required' },
        { loc: ['body', 'password'], msg: 'String should have at least 8 characters' },
      ],
    },
    '请输入手机号；密码长度至少需要 8 位字符',
  ],
  [
    { detail: [{ loc: ['body', 'code'], msg: 'is odd' }, { msg: 'too many' }, '别的'] },
    '验证码: is odd；too many；别的',
  ],
])('%j reads %s', (body, message) => {
  expect(formatApiError(body)).toBe(message)
})

describe('a reply of the server', () => {
  // Only part of the full sentence, so the check below uses toContain. A 503 gives it despite a
  // readable detail, a 500 only when the text shows a broken connection.
  const down = '家里的电脑是否开着'

  test.each([
    [400, '{"detail":"不行"}', '不行'],
    [404, 'no page', '没有成功'],
    [500, 'disk on fire', 'disk on fire'],
    [500, '', '没有成功'],
    [500, '<html><h1>Error</h1></html>', '没有成功'],
    [500, '{"detail":"不行"}', '不行'],
    [500, 'connect ECONNREFUSED', down],
    [503, '{"detail":"不行"}', down],
  ])('%i with %j reads %s', (status, body, message) => {
    expect(responseErrorMessage(status, body, '没有成功')).toContain(message)
  })
})
