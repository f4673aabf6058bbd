import { fillTemplate } from '@/ledger/assistant/default-prompts'
import type { AIQuickChip } from '@/ledger/assistant/prompt-suggestions'
import type { TemplateValues } from './template-values'

const AT_ONCE = 6

/** A page of the questions that suit a book. After the last one the first follows again. */
export function suggestChips(offered: AIQuickChip[], values: TemplateValues, page: number): AIQuickChip[] {
  const chips = offered.flatMap(({ icon, ...texts }) => {
    const [label, prompt] = [fillTemplate(texts.label, values), fillTemplate(texts.prompt, values)]
    return label && prompt ? [{ icon, label, prompt }] : []
  })
  const count = Math.min(AT_ONCE, chips.length)
  return Array.from({ length: count }, (_, place) => chips[(page * count + place) % chips.length]!)
}
