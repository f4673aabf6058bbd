export interface Column {
  title: string
  /** In px. Those without one share what is left. */
  width?: number
  /** Amounts and counts stand at the right. */
  right?: boolean
  /**
   * Its place in the card that a row becomes on a phone. Figures stand beside each other, each under its title. A column
   * without a place is left out there.
   */
  card?: 'head' | 'corner' | 'line' | 'figure' | 'actions'
  /** The title over a figure in the card, where it differs. */
  cardTitle?: string
}
