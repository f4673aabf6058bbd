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

export const REPORT_THEMES: ReportTheme[] = [
  {
    id: 'classic',
    name: '经典深紫',
    emoji: '💜',
    headerBg: '#5D4777',
    heroFrom: '#2D1B4E',
    heroVia: '#3B2263',
    heroTo: '#25143F',
    accentColor: '#5D4777',
    trendStroke: '#5D4777',
    trendFill: 'rgba(93,71,119,0.18)',
  },
  {
    id: 'sakura',
    name: '樱花粉',
    emoji: '🌸',
    headerBg: '#E8A0BF',
    heroFrom: '#8B2252',
    heroVia: '#A0335C',
    heroTo: '#6D1B3F',
    accentColor: '#C0507A',
    trendStroke: '#E8A0BF',
    trendFill: 'rgba(232,160,191,0.18)',
  },
  {
    id: 'forest',
    name: '森林绿',
    emoji: '🌿',
    headerBg: '#2D6A4F',
    heroFrom: '#1B4332',
    heroVia: '#2D6A4F',
    heroTo: '#1B4332',
    accentColor: '#2D6A4F',
    trendStroke: '#40916C',
    trendFill: 'rgba(64,145,108,0.18)',
  },
  {
    id: 'ocean',
    name: '海洋蓝',
    emoji: '🌊',
    headerBg: '#1E3A5F',
    heroFrom: '#0F172A',
    heroVia: '#1E3A5F',
    heroTo: '#0C1829',
    accentColor: '#2563EB',
    trendStroke: '#3B82F6',
    trendFill: 'rgba(59,130,246,0.18)',
  },
  {
    id: 'dark',
    name: '暗夜金',
    emoji: '🌙',
    headerBg: '#1C1C1E',
    heroFrom: '#000000',
    heroVia: '#1C1C1E',
    heroTo: '#000000',
    accentColor: '#D4A853',
    trendStroke: '#D4A853',
    trendFill: 'rgba(212,168,83,0.18)',
  },
  {
    id: 'orange',
    name: '橘子汽水',
    emoji: '🍊',
    headerBg: '#F97316',
    heroFrom: '#7C2D12',
    heroVia: '#9A3412',
    heroTo: '#6C2710',
    accentColor: '#EA580C',
    trendStroke: '#F97316',
    trendFill: 'rgba(249,115,22,0.18)',
  },
]
