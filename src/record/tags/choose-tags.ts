import { sentenceOf } from '@/base/failure'
import { cleanTag, normalizeTags, toggleTag } from '@/ledger/tags'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { playFeedback } from '@/ui/feedback'
import { addCategoryTag, resetCategoryTags } from './category-tags'

/** A record that is being written, as far as its tags go. */
export interface WithTags {
  tags: string[]
}

export function switchTag(record: WithTags, tag: string) {
  playFeedback('tap')
  void tryTags(() => (record.tags = toggleTag(record.tags, tag)))
}

/** Puts a new tag on the record, and among those that the category offers from now on. Gives it once it is there. */
export async function createTag(record: WithTags, category: string, text: string) {
  const tag = cleanTag(text)
  if (!tag) return ''
  const isAdded = await tryTags(async () => {
    const tags = normalizeTags([...record.tags.filter((other) => other !== tag), tag])
    await addCategoryTag(category, tag)
    record.tags = tags
  })
  return isAdded ? tag : ''
}

/** Takes away all tags that people have added, once the person has agreed. Tells whether it was done. */
export async function restoreStandardTags(): Promise<boolean> {
  const question = '是否确认恢复为系统预设通用标准标签？此操作将清理历史特异标签，仅保留高频常用标签。'
  const isSure = await showAppConfirm(question, '恢复通用标准标签', '🗑️', '确认恢复', '取消')
  return isSure && tryTags(resetCategoryTags)
}

/** Makes a change of tags. When it can't be made, the person reads why. */
export async function tryTags(change: () => unknown): Promise<boolean> {
  try {
    await change()
    return true
  } catch (error) {
    void showAppAlert(sentenceOf(error, '标签未能保存，请稍后重试'), '标签提示', '✨')
    return false
  }
}
