/** What people ask for, and by which words records tell of it. */
const SAME_THINGS: [asked: string, said: string][] = [
  ['水电费 水电', '水电 水费 电费'],
  ['水电煤 水电煤气 水电燃气 水电气', '水电 水费 电费 燃气 煤气 天然气'],
  ['燃气费 煤气费 天然气费 燃气 煤气 天然气', '燃气 煤气 天然气'],
  ['话费 电话费 手机费', '话费 手机费 手机充值'],
  ['打车 打的 打车费', '打车 打的 滴滴 出租车 网约车'],
  ['加油 加油费 油费 油钱', '加油 油费 油钱 中石化 中石油 中国石化 中国石油'],
  ['火车 火车票 高铁 高铁票', '火车 高铁 动车 12306'],
  ['停车费', '停车'],
  ['车子 车', '加油 油费 停车 洗车 保养 修车 车险 违章 过路费 充电桩'],
  ['咖啡', '咖啡 瑞幸 星巴克 拿铁 美式'],
  ['奶茶', '奶茶 喜茶 蜜雪冰城 茶百道 古茗 霸王茶姬'],
  ['外卖', '外卖 饿了么'],
  ['超市', '超市 盒马 永辉 沃尔玛 山姆'],
  ['电影 电影票', '电影 影城 影院'],
  ['理发 剪头发 剪发', '理发 剪头 剪发 美发'],
  ['房贷 月供', '房贷 月供 按揭'],
  ['快递 快递费', '快递 顺丰 运费 邮费'],
]

const WORDS = new Map(SAME_THINGS.flatMap(([asked, said]) => asked.split(' ').map((word) => [word, said])))

/** The words by which records may tell of a thing. */
export const wordsFor = (thing: string) => WORDS.get(thing)?.split(' ') ?? [thing]
