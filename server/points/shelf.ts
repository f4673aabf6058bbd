import type { ExchangeItem } from '@/protocol/points'
import { hasModel, type Models } from '../assistant/model/choose-model'
import type { Points } from '../people/points'

interface Offer {
  item: ExchangeItem
  gives: Points
  /** How the list of points speaks of it. */
  reason: string
}

const MAKEUP_CARD: Offer = {
  item: {
    id: 'makeup_card',
    icon: '🎫',
    name: '补打卡道具卡',
    badge: '补签',
    description: '补上漏掉的一天',
    points_cost: 150,
  },
  gives: { makeup_cards: 1 },
  reason: '兑换补打卡道具卡',
}

const AI_POINTS: Offer = {
  item: {
    id: 'ai_points',
    icon: '🤖',
    name: 'AI 点数',
    badge: '10,000 点',
    description: '给 AI 助理用',
    points_cost: 100,
  },
  gives: { ai_points: 10_000 },
  reason: '兑换 AI 点数',
}

/** What can be had for points here. Without a model, nothing costs points for the assistant. */
export const offersOf = (models: Pick<Models, 'database' | 'model'>) =>
  hasModel(models) ? [MAKEUP_CARD, AI_POINTS] : [MAKEUP_CARD]
