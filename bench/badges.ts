/*
 * Measures badge evaluation over a store freshly filled with ten years of records, beside a bare
 * keyword scan. The longest task is taken from loadAndEvaluateBadges, not from the evaluation that
 * is compared.
 */
import { finishInSlices } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { badgeKeywordRules } from '@/profile/badges/badge-words'
import { evaluateLocalBadgeProgress } from '@/profile/badges/local-progress'
import { loadAndEvaluateBadges } from '@/profile/badges/progress'
import { readAllRecords } from '@/storage/views'
import { fillStore, sampleRecords } from './ledger'
import { compare, longestTask } from './measure'

/** All badges of a person with so many records, beside a plain loop that looks for their words. */
export async function judgeBadges(count: number, rounds: number) {
  await fillStore(sampleRecords(count, 3650))
  const rows = readAllRecords()
  const result = await compare(rounds, judge, () => lookForWords(rows))
  return { ...result, longestTask: await longestTask(loadAndEvaluateBadges) }
}

/**
 * Reads the records again in each round, whereas the plain loop gets rows that were read
 * beforehand.
 */
const judge = () => finishInSlices(evaluateLocalBadgeProgress(readAllRecords()))

function lookForWords(rows: TransactionRow[]) {
  const rules = Object.values(badgeKeywordRules)
  const counts = rules.map(() => 0)
  for (const { notes, raw_notes, tag, category_name } of rows) {
    // join writes a missing field as nothing, so no "null" enters the text.
    const text = [notes, raw_notes, tag, category_name].join(' ')
    for (const [index, words] of rules.entries()) {
      // A row counts once for a rule, however many of its words occur.
      if (words.some((word) => text.includes(word))) counts[index]! += 1
    }
  }
  return counts
}
