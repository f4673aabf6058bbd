/** The subjects that one can choose, in their order. Each has one article. */
export const TOPICS = {
  all: '全部技巧',
  record: '极速记账',
  dashboard: '大盘穿透',
  rewards: '专属福利',
  ai: '现代标签',
  push: '消息通知',
  import: '账单防重',
  asset: '资产对账',
  cycle: '周期账单',
  budget: '预算管控',
  security: '隐私安全',
} as const

/**
 * Follows the keys of `TOPICS`, so a subject added there is allowed here without another change.
 * `all` belongs to it as a choice, though no article can carry it.
 */
export type Topic = keyof typeof TOPICS

/**
 * Except for `steps`, every field is required, so an incomplete article doesn't compile. Articles
 * 8 to 10 go without steps; the others have three short ones. In `points` the first text brings
 * its own colon, as '边算边记：' does, so the two parts can be joined without a separator.
 */
export interface HelpArticle {
  /**
   * Runs from 1 to 10 in the order of `ARTICLES`, which is not the order of `TOPICS`: `dashboard`
   * is the second subject there after `record`, but its article is number 7. The type doesn't
   * check for gaps or duplicates.
   */
  number: number
  /**
   * Leaving out `all` makes the compiler reject an article filed under it. It does not notice a
   * subject without an article, or with two, so both lists have to be changed together.
   */
  topic: Exclude<Topic, 'all'>
  /**
   * An emoji as text, not the name of a picture. It can be longer than one character to
   * JavaScript: '🏷️' has a length of 3, so it must not be cut.
   */
  icon: string
  title: string
  subtitle: string
  /**
   * Free wording that isn't tied to `TOPICS`: the article on `rewards` has '福利' here, while its
   * subject reads '专属福利'. Grouping has to go by `topic`.
   */
  tag: string
  /** What happens one after the other. */
  steps?: string[]
  /** Each begins with the words that matter. */
  points: [start: string, rest: string][]
}

/** Whoever builds what an article is about adds it here, with its topic above. */
export const ARTICLES: HelpArticle[] = [
  {
    number: 1,
    topic: 'record',
    icon: '⚡',
    title: '三秒记一笔',
    subtitle: '点底部「+」，键盘就是计算器',
    tag: '最常用',
    steps: ['点「+」', '输入 12.5+3', '完成'],
    points: [
      ['边算边记：', '几样东西一起买，直接输入 12.5+3，按「=」得到合计，再按「完成」入账。'],
      ['选好账户：', '键盘上方可以换付款账户，余额随之更新。'],
    ],
  },
  {
    number: 2,
    topic: 'import',
    icon: '📥',
    title: '把旧账单带进来',
    subtitle: '微信、支付宝和银行导出的 CSV，一次导入',
    tag: '防重复',
    steps: ['导出 CSV', '选择文件', '自动归类'],
    points: [
      [
        '重复导入也不怕：',
        '同一份账单再选一次，或者自己已经记过，都不会再记一遍；一天里两杯一样的咖啡，还是两笔。',
      ],
      [
        '自动归类：',
        '按商户名称对应到您自己的分类，认不出的归入「其他」，或留给您来选。在「设置 › 导入账单」里选择文件。',
      ],
    ],
  },
  {
    number: 3,
    topic: 'asset',
    icon: '🏦',
    title: '余额变成了负数？',
    subtitle: '补上记账以前就有的钱',
    tag: '对账',
    steps: ['打开账户', '调整余额', '填实际余额'],
    points: [
      [
        '补上期初余额：',
        '新建账户时填好「初始余额」；已经有的账户，点开它选「调整余额」，填上现在实际有多少。',
      ],
      ['不想让人看见：', '点首页的眼睛图标，或在设置里打开「隐藏总金额」，金额就收起来了。'],
    ],
  },
  {
    number: 4,
    topic: 'cycle',
    icon: '📅',
    title: '每个月要交的钱',
    subtitle: '房租、宽带、会员，自动找出来',
    tag: '订阅',
    steps: ['照常记账', '智能挖掘', '看下次扣款'],
    points: [
      [
        '扣过三次就能认出：',
        '同一个商户、差不多的金额，按月扣了三个月就会找到；早几天、晚几天都没关系。在 AI 助理里点「洞察与订阅」查看。',
      ],
      ['只看想看的：', '点卡片的标题就能收起或展开。不想再跟踪的账单可以暂停；删除以后，不会再推荐给您。'],
    ],
  },
  {
    number: 5,
    topic: 'budget',
    icon: '🎯',
    title: '花钱心里有数',
    subtitle: '给每个月定一个预算',
    tag: '预算',
    steps: ['设好总额', '约 80% 变黄', '超出变红'],
    points: [
      ['从首页进入：', '点首页的「预算」设定本月总预算，也可以给每个分类单独设定。'],
      ['今天还能花多少：', '剩下的预算按剩下的天数平分，每天都会重新计算。'],
    ],
  },
  {
    number: 6,
    topic: 'security',
    icon: '🔒',
    title: '没有网络也能记',
    subtitle: '账先写在自己的设备上',
    tag: '离线可用',
    steps: ['离线记账', '保存在本机', '联网后同步'],
    points: [
      [
        '放心离线：',
        '地铁里、飞机上照常记账，联网后自动同步到其他设备。首页显示「已同步」之前，请不要清除浏览器数据。',
      ],
      ['带走一份账：', '在「我的 › 导出数据」选好日期，就能存成表格，用 Excel 或 WPS 打开。'],
    ],
  },
  {
    number: 7,
    topic: 'dashboard',
    icon: '📊',
    title: '钱花到哪里去了',
    subtitle: '图表按日、周、月、年来看',
    tag: '图表',
    steps: ['点「图表」', '选一个周期', '点一个分类'],
    points: [
      ['想看哪段就看哪段：', '日、周、月、年都可以选，点「筛选」还能自定义起止日期；打开时先看本月。'],
      ['一路看到每一笔：', '点排行榜里的分类，就列出它的所有账目，记错的当场改正。'],
    ],
  },
  {
    number: 8,
    topic: 'rewards',
    icon: '🎁',
    title: '通知里的小礼物',
    subtitle: '有礼包的通知，点一下就领到',
    tag: '福利',
    points: [
      ['领取福利：', '打开通知中心，点礼包上的按钮，积分立刻到账。每份礼物只能领一次。'],
      ['轻轻一划就返回：', '从屏幕边缘向右滑动，就回到上一页。'],
    ],
  },
  {
    number: 9,
    topic: 'ai',
    icon: '🏷️',
    title: '标签和备注分开放',
    subtitle: '同一件事，以后一找就到',
    tag: '标签',
    points: [
      ['一目了然：', '标签是单独的小卡片，不会混在备注里。'],
      ['从标签库里选：', '修改账单或搜索时，可以直接点选用过的标签。'],
    ],
  },
  {
    number: 10,
    topic: 'push',
    icon: '🔔',
    title: '通知送到锁屏',
    subtitle: '需要安卓应用',
    tag: '安卓',
    points: [
      ['准时送达：', '在安卓应用里，通知会显示在通知栏和锁屏上；浏览器里的网页收不到。'],
      ['不打扰：', '刚打开应用时不会弹窗，未读的通知在通知中心等您。'],
    ],
  },
]
