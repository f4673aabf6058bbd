import { THING } from '../thing'
import { oneOf } from '../one-of'
import { MEASURE } from './measure-words'

/** What follows a spoken number that is an amount. Whoever dictates makes no pause: 打车三十五然后吃饭. */
export const NEXT = oneOf`
  $ [^\p{L}\d] [的买吃用给交钱又再还整和跟坐去喝看点请充修洗寄换剪] 到[账了] 发了 包邮 一${MEASURE} 一共 总共 然后 接着 后来 另外 顺便
  [早中下晚][上午饭餐] [今昨前]天 坐车 ${THING}`
