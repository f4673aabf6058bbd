import { oneOf } from './one-of'

/** In 哪吒电影票 45, 怎么这么贵 and 医生建议买的药 50 nobody wants to know anything. */
const ASKS = oneOf`
  多少 多久 是不是 (?<![对是好行])吗\s*[?？]?$ 哪(?!吒) 什么(?!值得买|[也都]) 啥(?![也都]) 怎么(?![这那]么|办) 如何 有几[笔次]
  分析 统计 对比 相比 计算(?!器|机) 列出 建议(?!\S?[买吃换去用]) 百分之 平均(?!每人|一人|下来) 日均
  最大(?!号) 最多 (?:超过|大于|高于|多于|低于|少于)\s?\d \d\s?[元块]?以[上下]`

/** A message that names money is a record, unless it asks like this. */
export const asks = (message: string) => ASKS.test(message)
