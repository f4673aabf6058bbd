/** How far someone has come towards a badge, and who can tell. */
export interface BadgeProgress {
  /** In the unit of the badge's target: days, records, times, yuan. */
  current: number
  /** Otherwise nobody can judge this badge, and `evidence` says why. */
  known: boolean
  evidence: string
}
