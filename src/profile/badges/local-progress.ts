/*
 * Counts how far a person's records carry the badges that depend on them. One pass over the rows,
 * in batches so that the work can be interrupted, fills the counters; streaks, busy days and
 * volumes follow once all rows are known. The counts aren't capped at a badge's target.
 */
import type { BadgeProgress } from '@/ledger/badges/badge-progress'
import { longestRun } from '@/ledger/badges/longest-run'
import { DAY_MS, isDate } from '@/ledger/dates'
import { isDeletedRow } from '@/ledger/records'
import { inBatches, type SlicedWork } from '@/base/slices'
import type { TransactionRow } from '@/ledger/types'
import { BADGE_ROWS } from './badge-rows'
import { badgeKeywordRules } from './badge-words'

const EVIDENCE = '当前设备可核对流水（未完成全量下载时为已知下限）'

const badgesOf = (series: string) =>
  BADGE_ROWS.filter(({ id }) => id === series).flatMap(({ badges }) => badges.map(([badge]) => badge))
const STREAKS = badgesOf('streak')
const VOLUMES = badgesOf('volume')

const EGGS = ['easter_night', 'easter_morning', 'easter_lucky', 'easter_busy', 'easter_retro']
const COUNTED = [...Object.keys(badgeKeywordRules), 'food_midnight', ...EGGS]

/**
 * One pattern for each badge, so a record with two of its words still counts once.
 */
const PATTERNS = Object.entries(badgeKeywordRules).map(
  ([badge, words]) => [badge, new RegExp(words.join('|'))] as const,
)
/**
 * Two digits for the hour are required, because times are compared as text: 5:10 would sort after
 * 22:00.
 */
const TIME_OF_DAY = /^\d{2}:\d{2}(?::\d{2})?$/
const LUCKY_AMOUNTS = [66.6, 88.8, 99.9]
const BUSY_DAY = 10

/** What a person's records say about the badges that can be judged by them. */
export function* evaluateLocalBadgeProgress(
  rows: Iterable<TransactionRow>,
): SlicedWork<Map<string, BadgeProgress>> {
  // Every counted badge starts at 0; count relies on that, as adding to a missing entry would give
  // NaN.
  const reached = new Map(COUNTED.map((badge) => [badge, 0]))
  const count = (badge: string) => reached.set(badge, reached.get(badge)! + 1)
  const find = (badge: string) => reached.set(badge, 1)
  const recordsOfDays = new Map<string, number>()
  let records = 0

  yield* inBatches(rows, (row) => {
    if (row.type === 'TRANSFER' || isDeletedRow(row)) return
    records += 1
    recordsOfDays.set(row.trans_date, (recordsOfDays.get(row.trans_date) ?? 0) + 1)
    // Seconds are cut off, so 06:30:59 still counts as 06:30. An unusable time becomes empty text
    // and fails every comparison below.
    const time = TIME_OF_DAY.test(row.trans_time ?? '') ? row.trans_time!.slice(0, 5) : ''
    if (time >= '02:00' && time < '05:00') find('easter_night')
    if (time >= '05:00' && time <= '06:30') find('easter_morning')
    if (LUCKY_AMOUNTS.includes(Number(row.amount))) find('easter_lucky')
    if (!reached.get('easter_retro') && isLate(row)) find('easter_retro')
    // Income has counted for volume, streak and eggs by now, but its words earn nothing.
    if (row.type === 'INCOME') return

    const text = textOf(row)
    for (const [badge, words] of PATTERNS) {
      if (!words.test(text)) continue
      count(badge)
      if (badge === 'food_100' && time >= '22:00') count('food_midnight')
    }
  })

  // A date that is none, such as gestern, drops out here but stays in the volume count.
  const days = [...recordsOfDays.keys()].filter(isDate).sort()
  if (days.some((day) => recordsOfDays.get(day)! > BUSY_DAY)) find('easter_busy')
  const streak = longestRun(days)
  for (const badge of STREAKS) reached.set(badge, streak)
  for (const badge of VOLUMES) reached.set(badge, records)
  return new Map(
    [...reached].map(([badge, current]) => [badge, { current, known: true, evidence: EVIDENCE }]),
  )
}

/**
 * The space keeps the end of one text and the start of the next from forming a word.
 */
const textOf = ({ notes, raw_notes, tag, category_name }: TransactionRow) =>
  [notes, raw_notes, tag, category_name].filter((text) => typeof text === 'string').join(' ')

/** Written down a week after its day, or later. */
const isLate = ({ created_at, trans_date }: TransactionRow) =>
  Boolean(created_at) &&
  !created_at!.startsWith(trans_date) &&
  Date.parse(created_at!) - Date.parse(trans_date) >= 7 * DAY_MS
