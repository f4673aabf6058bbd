/** Whether a value nests no deeper than that. */
export const hasLevels = (value: unknown, most: number): boolean =>
  typeof value !== 'object' ||
  value === null ||
  (most > 0 && Object.values(value).every((member) => hasLevels(member, most - 1)))
