export interface AutomationStats {
  /** How many of a person's records have booked themselves, where the server can tell. */
  auto_count?: number
}
