import { categoryTagPresets, misfiledTagCategories } from '../tag-presets'
import { CATEGORY_WORDS } from './category-words'

interface Clue {
  word: string
  category: string
}

/** All words that lead to a category, beside its name. */
export const CLUES: Clue[] = [
  ...CATEGORY_WORDS.flatMap(([category, meaning, belonging]) =>
    `${meaning} ${belonging}`.split(' ').map((word) => ({ word, category })),
  ),
  ...[...categoryTagPresets].flatMap(([category, tags]) =>
    tags.filter((tag) => tag.length > 1).map((word) => ({ word, category })),
  ),
  ...[...misfiledTagCategories]
    .filter(([tag]) => tag.length > 1)
    .map(([word, category]) => ({ word, category })),
]
