const UNITS = [
  ['GB', 2 ** 20],
  ['MB', 2 ** 10],
] as const

/** Whatever is no number of kilobytes counts as none. */
export function formatStorageSizeKb(kb: unknown) {
  const size = Math.max(0, Number(kb) || 0)
  const [unit, kilobytes] = UNITS.find(([, least]) => size >= least) ?? ['KB', 1]
  const value =
    unit === 'KB' ? String(Math.round(size)) : (Math.round((size / kilobytes) * 100) / 100).toFixed(2)
  return { value, unit, full: `${value} ${unit}` }
}
