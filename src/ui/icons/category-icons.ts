import type { LucideIcon } from '@lucide/vue'
import { PRESET_EXPENSE_CATEGORIES, PRESET_INCOME_CATEGORIES } from '@/ledger/presets'
import { CATEGORY_GLYPHS, type CategoryTone, type GlyphName } from './category-glyphs'
import { ICON_GROUPS } from './category-icon-groups'
import { CHARACTER_RULES, KEYWORDS, STYLE_PHRASES } from './category-words'

export interface CategoryStyle {
  icon: LucideIcon
  tone: CategoryTone
}

export const categoryToneClasses: Record<CategoryTone, string> = {
  amber: 'bg-amber-soft text-amber',
  pink: 'bg-rose-soft text-rose',
  mint: 'bg-emerald-soft text-emerald',
  violet: 'bg-purple-soft text-purple',
  blue: 'bg-sky-soft text-sky',
  slate: 'bg-slate-soft text-slate',
}

/**
 * Built while the module loads; `style` can be called here because function declarations are
 * hoisted.
 */
export const CATEGORY_ICON_CATALOG = ICON_GROUPS.map(({ title, tone, icons }) => ({
  title,
  tone,
  icons: icons.map(([key, name, iconTone]) => ({ key, name, ...style(key, iconTone) })),
}))

const chosenStyles = new Map<string, CategoryStyle>()
for (const icon of CATEGORY_ICON_CATALOG.flatMap((group) => group.icons)) {
  for (const text of [icon.key, icon.name.toLowerCase()]) {
    // The first icon to claim a key or name keeps it, so the order of the groups settles
    // duplicates.
    if (!chosenStyles.has(text)) chosenStyles.set(text, icon)
  }
}

const keywordStyles = KEYWORDS.flatMap(([words, glyph, tone]) =>
  words
    .toLowerCase()
    .split(' ')
    .map((word) => ({ word, style: style(glyph, tone) })),
)

/** Where only a name is at hand, our own categories look as they do everywhere else. */
const presetKeys = new Map(
  [...PRESET_EXPENSE_CATEGORIES, ...PRESET_INCOME_CATEGORIES].map(({ name, icon_key }) => [name, icon_key]),
)

/**
 * `toneOf` picks from this list by position, so adding or reordering tones above recolours the
 * names that are only guessed.
 */
const TONES = Object.keys(categoryToneClasses) as CategoryTone[]

/** The icon key decides if it says anything, then the name, then the characters of the name. */
export function resolveCategoryIcon(iconKey?: string | null, name?: string | null): CategoryStyle {
  const key = plain(iconKey)
  const label = plain(name)
  // An unknown key falls through to the name. Without a name, the key itself is the text to guess
  // from.
  return lookUp(key) ?? lookUp(plain(presetKeys.get(label))) ?? lookUp(label) ?? guess(label || key)
}

export function describeCategoryStyle(name?: string | null, iconKey?: string | null): string {
  const label = name ?? ''
  const key = plain(iconKey)
  // The first entry that fits by name or by key wins. The pattern sees the name as written, while
  // the key is trimmed and in lower case.
  const phrase = STYLE_PHRASES.find(([pattern, keys]) => pattern.test(label) || keys.includes(key))
  return phrase?.[2] ?? '精致分类 · 心中有数'
}

function lookUp(text: string) {
  // An exact key or name goes before a keyword found anywhere in the text; among keywords, the
  // earliest in the list wins.
  return chosenStyles.get(text) ?? keywordStyles.find(({ word }) => text.includes(word))?.style
}

function guess(text: string): CategoryStyle {
  if (!text) return style('generic', 'amber')
  const rule = CHARACTER_RULES.find(([pattern]) => pattern.test(text))
  return rule ? style(rule[1], rule[2]) : style('generic', toneOf(text))
}

/** Any tone will do, as long as a name keeps the same one on every device. */
function toneOf(text: string): CategoryTone {
  let hash = 0
  // The same as `hash * 31` plus the character code; the shift brings the running value back to 32
  // bits.
  for (let i = 0; i < text.length; i++) hash = (hash << 5) - hash + text.charCodeAt(i)
  // The hash can be negative, hence `Math.abs`. "xyz" gives 119193, which leaves 3 modulo 6:
  // violet.
  return TONES[Math.abs(hash) % TONES.length]!
}

function style(glyph: GlyphName, tone: CategoryTone): CategoryStyle {
  return { icon: CATEGORY_GLYPHS[glyph], tone }
}

const plain = (text?: string | null) => (text ?? '').trim().toLowerCase()
