import { cleanTag, normalizeTags, toggleTag } from '@/ledger/tags'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { addCategoryTag } from './category-tags'

/** A record that is being written, as far as its tags go. */
export interface WithTags {
  tags: string[]
}

export function switchTag(record: WithTags, tag: string) {
  playFeedback('tap')
  try {
    record.tags = toggleTag(record.tags, tag)
  } catch (error) {
    tellRefusal(error)
  }
}

/** Puts a new tag on the record, and among those that the category offers from now on. Gives it once it is there. */
export async function createTag(record: WithTags, category: string, text: string) {
  const tag = cleanTag(text)
  if (!tag) return undefined
  try {
    const tags = normalizeTags([...record.tags.filter((other) => other !== tag), tag])
    await addCategoryTag(category, tag)
    record.tags = tags
    return tag
  } catch (error) {
    tellRefusal(error)
    return undefined
  }
}

const tellRefusal = (error: unknown) => void showAppAlert((error as Error).message, '标签提示', '✨')
