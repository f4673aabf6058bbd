import type { Badge } from './catalogue'

/** In the order of the tabs. */
export const SERIES_TABS = {
  '': '全部',
  streak: '恒心自律',
  volume: '微尘至金',
  food: '人间烟火',
  travel: '行万里路',
  lifestyle: '悦己精致',
  asset: '资产管家',
  easter: '隐秘彩蛋',
  special: '限定特权',
}

/** Nobody can tell how far someone has come with it. */
export const isUnjudged = ({ progressKnown, unlocked }: Badge) => progressKnown === false && !unlocked

export function progressText(badge: Badge): string {
  if (isUnjudged(badge)) return '条件待核验'
  const progress = `${badge.currentProgress}/${badge.targetProgress}`
  if (badge.seriesId === 'streak') return `连续记录 ${progress} 天`
  return badge.seriesId === 'volume' ? `累计记账 ${progress} 笔` : `进度 ${progress}`
}
