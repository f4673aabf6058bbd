/** What the companion says on each page, in turn. */
export const MASCOT_LINES = {
  mine: [
    '今天也是元气满满的一天，禾禾已就位！✨',
    '连续打卡自律记账，你的财富正在悄悄积累哦~⚡',
    '想换个新装扮风格？点击我去装扮库瞧瞧！🎨',
    '自律成就自由，每一笔记账都算数！🏆',
  ],
  detail: [
    '手感火热！本月预算把控得太棒啦🏀🔥',
    '刚记了一笔新流水，账目清爽一目了然！📝',
    '每一份沉淀都是未来的底气，加油记账人！💪',
    '结余稳步上升，这个月可以奖励自己一顿好吃的~🍔',
  ],
  chart: [
    '资产健康度卓越！储蓄与稳健理财比例非常完美 🚀📚',
    '本月财务评级：优秀！消费结构非常健康~🏆',
    '稳健定存打底，复利奇迹正在悄悄发生哦！🌱',
    '禾禾已巡检完成，本月无异常超支风险！✅',
  ],
  asset: [
    '核对每个账户，让资产全貌更清晰。📊',
    '准备好下一笔收支，禾禾随时陪你记账。📝',
    '定期核对余额，让每一份积累都有记录。🌱',
  ],
  bill: [
    '年结余稳步攀升，自律记账给你满满安全感！📈✨',
    '收支清爽通透，每一笔规划都尽在掌控中！🌱💼',
    '坚持每一天记账，时间会奖励有规划的人！🏆⚡',
    '禾禾为你守护每一分财富，财务自由更近一步！🚀',
  ],
  float: [
    '嘿！有什么账目需要我帮你瞧瞧吗？👋',
    '随时点我，为你加满记账元气！⚡',
    '生活充满小确幸，今天也来记一笔吧~🌟',
  ],
}

/**
 * Derived from the keys of the table, so a scene added there is accepted here at once, and a
 * misspelt one such as 'assets' fails to compile.
 */
export type MascotScene = keyof typeof MASCOT_LINES

/**
 * The fields hold class names, not colour values. A badge carries two of them, background and
 * text, in one string separated by a space.
 */
export interface MascotColours {
  border: string
  heading: string
  badge: string
}

/** By the id of the skin. */
export const MASCOT_COLOURS: Record<string, MascotColours> = {
  omni_basketball: colours('border-orange-400', 'text-orange-700', 'bg-orange-900 text-orange-100'),
  omni_scooter: colours('border-cyan-400', 'text-cyan-700', 'bg-cyan-900 text-cyan-100'),
  omni_dance: colours('border-fuchsia-400', 'text-fuchsia-700', 'bg-fuchsia-900 text-fuchsia-100'),
  omni_baseball: colours('border-emerald-400', 'text-emerald-700', 'bg-emerald-900 text-emerald-100'),
  omni_runner: colours('border-lime-400', 'text-lime-700', 'bg-lime-900 text-lime-100'),
  omni_anchor: colours('border-blue-400', 'text-blue-700', 'bg-blue-900 text-blue-100'),
  omni_life: colours('border-amber-400', 'text-amber-800', 'bg-stone-900 text-amber-100'),
}

/**
 * Stands outside the table, so a lookup by id does not yield it: MASCOT_COLOURS has no entry for
 * 'amber_gold', and the caller has to choose this set itself.
 */
export const OTHER_MASCOT_COLOURS = colours(
  'border-amber-400',
  'text-amber-700',
  'bg-slate-900 text-amber-300',
)

/**
 * Has to stay a function declaration. The constants above call it while the module loads, and a
 * const arrow function would not be initialised yet and would throw.
 */
function colours(border: string, heading: string, badge: string): MascotColours {
  return { border, heading, badge }
}
