/**
 * What may follow a number that counts things, people or time, and no money; behind the hyphen, how words go on that only
 * begin alike: 3包 is a number of packets, but in 早餐8包子 the 8 was paid.
 */
const WORDS = `
  个-税体护 位 人-民情参 名 口-罩红腔香 只 条-幅 件 张 杯-子 瓶-子装 份-子饭 碗-装 盒-饭马子装 袋-装 包-子裹车间包装邮 斤 公斤 克 千克 两-个只条件张杯瓶份碗盒袋包斤双套本箱桶罐颗粒片块次人天晚 kg g 升
  毫升 ml l 米-饭粉线 公里 里-脊 km cm 厘米 寸 码 双-皮 套-餐装 本-子月地周 支-付出 根 枝 串-串 把 台-灯球式 部 辆 朵 束 盆 头-发盔像饰
  床-单上垫 顶 副-食 对-联 场-地馆 局 圈 节-日目 期 股 手-机表套续工办 笔-记芯 单-车 票 轮-胎渡 层 排-骨队 座 门-票诊面 科 桶-装 箱-子 罐-装
  听 颗 粒 片 枚 棵 株 匹 篇 幅 盘 壶 锅 笼 屉 顿 桌 间 栋 室 楼-下上 号 路-费边上 次-卡 回-来家去程 趟 遍 折 级 岁 周岁 届 班-费车 度 兆 平 平米
  方-便 吨 款 种 样 小时 钟头 分钟 秒 天-猫然 日-用料 晚-饭餐上宴间: 夜-宵里市 周-边末黑一二三四五六日 星期 礼拜 月-饼票租子卡嫂 季 季度
  年-货夜会糕终费 点-心 时 步 分-期店钱开享给账摊之 家-具电政用里常乐教 户-外 分熟 成新 %`

const alternatives = WORDS.trim()
  .split(/\s+/)
  .sort((a, b) => b.split('-')[0]!.length - a.split('-')[0]!.length)
  .map((entry) => {
    const [word, others] = entry.split('-')
    if (/[a-z]$/.test(word!)) return `${word}(?![a-z])`
    return others ? `${word}(?![${others}])` : word
  })

export const MEASURE = `(?:个?半?(?:${alternatives.join('|')}))`
