/** Categories or accounts as the family has arranged them. */
export const inOrder = <Row extends { sort_order?: number }>(rows: Row[]) =>
  [...rows].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))
