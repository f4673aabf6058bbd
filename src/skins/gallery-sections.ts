/*
 * Sorts the rows of the skin catalogue into the titled sections of the gallery, each with the card
 * component and the layout its skins are drawn with. The rows are first split by category,
 * exclusiveness and price, and sections that end up empty are dropped, so no heading stands alone.
 * The order in the array is the order of the result.
 */
import { Crown, Image, SwatchBook, UsersRound, type LucideIcon } from '@lucide/vue'
import type { Component } from 'vue'
import type { SkinCatalogRow } from '@/ledger/skins/skin-row'
import CharacterCard from './CharacterCard.vue'
import ClassicTile from './ClassicTile.vue'
import CommunityCard from './CommunityCard.vue'
import WallpaperCard from './WallpaperCard.vue'

export interface GallerySection {
  title: string
  icon: LucideIcon
  count?: string
  note?: string
  /** Whoever likes to make one finds the rules here. */
  hasGuide?: true
  skins: SkinCatalogRow[]
  /** How one of them looks, and how they stand beside each other. */
  card: Component
  layout: string
}

export function sectionsOf(skins: SkinCatalogRow[]): GallerySection[] {
  const made = skins.filter((skin) => skin.category === 'community')
  // Community works are taken out first, so one with a price stays among them. An exclusive skin
  // is left out here whether owned or not, and one that is neither owned nor from the community
  // appears nowhere.
  const others = skins.filter((skin) => !skin.is_exclusive && !made.includes(skin))
  // A price of 330 puts a skin here, a price of 0 among the classic ones.
  const priced = others.filter((skin) => skin.points_price > 0)
  const sections: GallerySection[] = [
    {
      title: '社区与自制装扮',
      icon: UsersRound,
      count: `${made.length} 款`,
      hasGuide: true,
      skins: made,
      card: CommunityCard,
      layout: 'grid grid-cols-2 gap-x-3 gap-y-5 px-4',
    },
    {
      title: '专属限定·角色定制',
      icon: Crown,
      skins: skins.filter((skin) => skin.is_exclusive && skin.is_owned),
      card: CharacterCard,
      // The companions step out of their cards, and would be cut off where the row begins.
      layout: '-mt-5.5 flex snap-x scroll-px-4 gap-3 overflow-x-auto px-4 pt-5.5 pb-1',
    },
    {
      title: '积分高定·全景画卷装扮',
      icon: Image,
      note: `${priced.length}套高定 · 可用积分兑换`,
      skins: priced,
      card: WallpaperCard,
      layout: 'grid grid-cols-2 gap-x-3 gap-y-5 px-4',
    },
    {
      title: '经典精选装扮库',
      icon: SwatchBook,
      note: '免费畅享换装',
      skins: others.filter((skin) => !skin.points_price),
      card: ClassicTile,
      layout: 'mx-4 grid grid-cols-5 gap-y-5 rounded-card bg-card px-1.5 py-4.5',
    },
  ]
  return sections.filter((section) => section.skins.length)
}
