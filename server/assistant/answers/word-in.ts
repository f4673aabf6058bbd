import { MEASURE } from '../reading/amounts/measure-words'
import { oneOf } from '../reading/one-of'

// What a question is about, where it names nothing that the book has a name for: the word that is left without all others.

const COMMON = new RegExp(
  oneOf`
    请问? 麻烦 帮我 帮忙 给我 告诉我 想知道 可以 一下 [我咱]们?家里? 家里 家庭 日常
    搜索 找一?下 看一?看 查一?查 查询 查 算一?算 分析 统计 计算 列出 说明 对比 相比 比较 聚焦 核算

    收支 收入 支出 进账 入账 出去 加起来 身上 结余 花费 花销 开销 开支 消费 盈亏 利润 毛利 成本
    花在 (?<![鲜买送棉米零])花(?![呗店束草])掉?了? (?<![信零])用掉?了? 刷了 随了 送了 买了 喝了 吃了 去了 付了 交了 记账
    存[下了]+ 攒[下了]* 赚了? 挣了? 亏了? (?<![外专小])卖了?

    多少 百分之 占了? 比例 几[次笔天周个号] 哪张卡 哪[些几]?一?[次笔天周个]?月? 什么时候 什么 啥 怎么样 怎样 怎么 为什么 如何
    是不是 有没有 [买吃去看]过 [多少高低]还是[多少高低] 得?[多大高贵]不[多大高贵] 多大 多久没? 还没有? 太多 多吗 高吗 这么 那么 东西

    外面 总共 一共 合计 总计 总额 平均 日均 月均 每个?[天日月周] 每[次笔顿杯] 各自 分别 各(?=花|多)
    得?最[大高贵多少] [花吃喝买]?得[多少] 前?[一二三四五六七八九十\d]+个(?!月|星期|礼拜) 前[一二三四五六七八九十\d]+大?[笔名]?
    大额 大笔 主要 关键 集中 实际 具体 偏[高多] 异常 习惯 水平 趋势 变化 原因 [涨降]了?多?少?

    [那这]一?[次笔顿] 排行榜? 排名 来源 构成 结构
    分类 账户 支付(?!宝)方?式? 渠道 分布 情况 明细 记录 账目 账单 [查对]账 金额 块钱 元钱 (?<!零[花用]|压岁|份子)钱 方面 (?<=[吃喝穿玩])上面? 一?笔 大概 大约 平时 需要 要交
    早上 上午 中午 下午 晚上 时候 去年同[月期] 同比 环比 同期 一个?[月周天] 全年 整[年月]
    上一?次 上回 最近一次 最近 以来 之前 去掉 (?:超过|大于|高于|多于)?\d[\d.]*[元块](?:以上|以下)?`,
  'gu',
)
const PARTICLE = '[的了吗呢吧啊呀在是有和与跟比于对把从到给用我你这那都还就也后时个]+'
const PARTICLES = new RegExp(`^${PARTICLE}|${PARTICLE}$`, 'g')
/** Records rarely say more than the thing itself: 没交房租 is looked for as 房租. */
const DEED = /^没?[买交付吃喝点看坐发记玩穿][了过的]?(?=..)/
const DONE = /(?<=..)(?:[买吃喝点交坐打发上看加充剪跑转取收]|(?<!多)多)$/
/** 一杯奶茶 is 奶茶. */
const PIECES = new RegExp(`^[一两几\\d]+${MEASURE}`)
/** Most single characters are left over from longer words. */
const SHORT_WORD = /^[娃猫狗车书药酒烟茶菜肉鱼饭油鞋包]$/
const LONGEST_WORD = 12

/** The word that a clause is about; its periods are blanked out. */
export function wordIn(clause: string): string | undefined {
  const words = clause.replace(COMMON, ' ').split(/[\s\p{P}]+/u)
  const [word] = words
    .map((part) => part.replace(PARTICLES, '').replace(PIECES, '').replace(DEED, '').replace(DONE, ''))
    .filter((part) => (part.length > 1 && /[^\d.]/.test(part)) || SHORT_WORD.test(part))
    .sort((a, b) => b.length - a.length)
  return word && word.length <= LONGEST_WORD ? word : undefined
}
