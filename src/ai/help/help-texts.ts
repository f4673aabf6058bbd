/*
 * Holds the fixed Chinese texts of the assistant's help as plain data. `ABILITIES` takes each
 * example question from `ABILITY_EXAMPLES` by place, so the two lists must keep the same order and
 * the examples need at least as many entries; a swap in one alone pairs an ability with another's
 * question. All of it is put together once, when the module loads.
 */
import { ABILITY_EXAMPLES, FOLLOW_UP_EXAMPLES } from '@/ledger/assistant/examples'

/**
 * The keys are the ids of the tabs and make up `HelpTab`, so renaming one changes the type as
 * well.
 */
export const TABS = {
  features: { icon: '🚀', label: '核心功能全景' },
  'settings-guide': { icon: '⚙️', label: '提示词设定引导' },
  tips: { icon: '🎯', label: '提问技巧与规则' },
}

export type HelpTab = keyof typeof TABS

/** What the assistant can do. Each ability has its question in `ABILITY_EXAMPLES`. */
export const ABILITIES = [
  {
    icon: '📊',
    title: '账单收支分析',
    tag: '月度大盘',
    text: '汇总收入、支出和结余，按分类和支付渠道分析，也能和其他月份或去年同月对比。',
  },
  {
    icon: '🔍',
    title: '重点明细与支出原因',
    tag: '异动下钻',
    text: '找出大额支出和各分类的占比，看看为什么花得多，算出去掉大额后的日均支出。',
  },
  {
    icon: '🏷️',
    title: '标签与项目统计',
    tag: '专项核算',
    text: '按您真正用过的标签、机构或项目合计。请说出名称和时间。',
  },
  {
    icon: '🥩',
    title: '自然语言记账草稿',
    tag: '一句话记账',
    text: '一句话变成一张待入账的卡片，确认之前什么都不写入。下面的例子不是真实消费。',
  },
].map((ability, place) => ({ ...ability, example: ABILITY_EXAMPLES[place]! }))

/** Ways to be answered that one can begin with. */
export const STYLES = [
  {
    icon: '🎯',
    name: '极致精炼风格',
    badge: '高效极简',
    tint: 'bg-sky-soft text-sky',
    text: '适合快速看一眼：没有长篇大论和空洞的鼓励，直接说关键金额。',
    prompt: '先用不超过三句话给出核心结论，再列关键金额和计算口径。建议最多三条，不要重复，也不要客套话。',
  },
  {
    icon: '🏡',
    name: '家庭理财管家',
    badge: '刚需精算',
    tint: 'bg-emerald-soft text-emerald',
    text: '适合家庭账本：把孩子教育、房贷这样的必要支出和外卖这样的弹性支出分开看。',
    prompt:
      '请重点分析家庭收支，区分必要支出和可调整支出，给建议前先确认预算目标。不要假设家庭成员，也不要把医疗支出说成浪费。',
  },
  {
    icon: '🏷️',
    name: '多维标签穿透',
    badge: '项目核算',
    tint: 'bg-purple-soft text-purple',
    text: '适合归集一个项目：出差报销、装修、婚礼。',
    prompt: '请优先按标签和项目分析，同一笔账有多个标签时只算一次。找不到我说的标签时先问我。',
  },
  {
    icon: '💡',
    name: '严格省钱督导',
    badge: '深度节流',
    tint: 'bg-amber-soft text-amber',
    text: '适合想省钱的时候：直接指出冲动消费，并给出削减办法。',
    prompt: '请做一位严格的省钱教练：每次都深入分析弹性支出，点名不必要的花费，并给出切实可行的省钱办法。',
  },
]

/**
 * Pairs of a heading and its text; `as const` keeps them as tuples, so both places stay typed.
 */
export const PROMPT_RULES = [
  ['留空使用后台默认', '不填写时始终跟随管理员最新的系统提示词，立即生效。'],
  ['填写后仅自己生效', '个人提示词只影响您自己的账号。'],
  ['底层安全规则不可逾越', '账本权限、金额校验和入账前的人工确认都在提示词之下执行，提示词绕不过去。'],
] as const

/**
 * The last pair is built from `FOLLOW_UP_EXAMPLES`: each question gets its own quotation marks,
 * and they are joined with nothing between.
 */
export const ASKING_WELL = [
  ['说清账期', '写明本月、上月或 2027-01 这样的月份；要对比时说出两个账期。'],
  ['指明分类与标签', '写账本里真实的分类、账户或标签名，标签可以加引号。'],
  [
    '善用追问探索',
    `可以接着问${FOLLOW_UP_EXAMPLES.map((question) => `“${question}”`).join('')}换了账本以后，请重新说明范围。`,
  ],
] as const

/**
 * Whole sentences without headings, unlike the pairs above.
 */
export const LEFT_TO_YOU = [
  '记账时先生成草稿。请核对金额、日期、分类和账户，再点卡片入账。',
  '关键明细只是挑出来的相关记录，不是全部。完整清单请在「明细」页搜索和筛选。',
  '对话不能修改或删除已有的账目，请在明细里点开那一笔来改。',
  '图片请用「小票识别」或「截图批量导入」，认出来的内容也要核对后再入账。',
]
