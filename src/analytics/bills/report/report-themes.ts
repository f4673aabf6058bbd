export interface ReportTheme {
  id: string
  name: string
  emoji: string
  headerBg: string
  heroFrom: string
  heroVia: string
  heroTo: string
  accentColor: string
  trendStroke: string
  trendFill: string
}

type ThemeRow = [
  id: string,
  name: string,
  emoji: string,
  headerBg: string,
  hero: [from: string, via: string, to: string],
  accentColor: string,
  trendStroke: string,
  trendFill: string,
]

const ROWS: ThemeRow[] = [
  [
    'classic',
    '经典深紫',
    '💜',
    '#5D4777',
    ['#2D1B4E', '#3B2263', '#25143F'],
    '#5D4777',
    '#5D4777',
    'rgba(93,71,119,0.18)',
  ],
  [
    'sakura',
    '樱花粉',
    '🌸',
    '#E8A0BF',
    ['#8B2252', '#A0335C', '#6D1B3F'],
    '#C0507A',
    '#E8A0BF',
    'rgba(232,160,191,0.18)',
  ],
  [
    'forest',
    '森林绿',
    '🌿',
    '#2D6A4F',
    ['#1B4332', '#2D6A4F', '#1B4332'],
    '#2D6A4F',
    '#40916C',
    'rgba(64,145,108,0.18)',
  ],
  [
    'ocean',
    '海洋蓝',
    '🌊',
    '#1E3A5F',
    ['#0F172A', '#1E3A5F', '#0C1829'],
    '#2563EB',
    '#3B82F6',
    'rgba(59,130,246,0.18)',
  ],
  [
    'dark',
    '暗夜金',
    '🌙',
    '#1C1C1E',
    ['#000000', '#1C1C1E', '#000000'],
    '#D4A853',
    '#D4A853',
    'rgba(212,168,83,0.18)',
  ],
  [
    'orange',
    '橘子汽水',
    '🍊',
    '#F97316',
    ['#7C2D12', '#9A3412', '#6C2710'],
    '#EA580C',
    '#F97316',
    'rgba(249,115,22,0.18)',
  ],
]

export const REPORT_THEMES = ROWS.map(
  ([
    id,
    name,
    emoji,
    headerBg,
    [heroFrom, heroVia, heroTo],
    accentColor,
    trendStroke,
    trendFill,
  ]): ReportTheme => ({
    id,
    name,
    emoji,
    headerBg,
    heroFrom,
    heroVia,
    heroTo,
    accentColor,
    trendStroke,
    trendFill,
  }),
)
