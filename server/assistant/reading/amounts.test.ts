import { expect, test } from 'vitest'
import { writeFigure } from '@/ledger/figures'
import { findAmounts } from './amounts'

test.each([
  ['打车23.5', ['23.5']],
  ['打车23块5', ['23.5']],
  ['奶茶二十三块五', ['23.5']],
  ['酱油12块5毛', ['12.5']],
  ['停车8毛', ['0.8']],
  ['三块半', ['3.5']],
  ['晚饭两百三', ['230']],
  ['冰箱1.2万', ['12000']],
  ['房租三千五的', ['3500']],
  ['¥1,234.50', ['1234.5']],
  ['35rmb', ['35']],
  ['和同事aa 88', ['88']],
  ['和同事aa88', ['88']],
  ['88元一共', ['88']],
  ['20元三明治', ['20']],
  ['早餐8午餐25晚餐40', ['8', '25', '40']],
  ['早餐8包子20豆浆5', ['8', '20', '5']],
  ['水8块2瓶', ['8']],
  ['3个人吃饭200', ['200']],
  ['买了2斤苹果15', ['15']],
  ['iphone 15手机壳39', ['39']],
  ['95号油300', ['300']],
  ['a4纸20', ['20']],
  ['5g套餐59', ['59']],
  ['尾号1234扣了50', ['50']],
  ['一块吃饭88', ['88']],
  ['三明治和五花肉', []],
  ['订单20260101123456', []],
  ['今天真好', []],
])('%s names %j', (text, amounts) => {
  expect(findAmounts(text).map(({ value }) => writeFigure(value))).toEqual(amounts)
})

test.each(['20多块', '几十块', '二三十块', '20-30块', '三十几'])('%s is no exact amount', (text) => {
  expect(findAmounts(text)).toMatchObject([{ isVague: true }])
})

test.each([
  ['20美元', '美元'],
  ['$20', '$'],
  ['usd 20', 'usd'],
  ['980日元', '日元'],
  ['20刀', '刀'],
  ['20块美金', '美金'],
])('%s says its currency', (text, currency) => {
  expect(findAmounts(text)).toMatchObject([{ currency }])
})
