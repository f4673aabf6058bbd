/** A page that takes longer to arrive than a device waits would never be followed by the next one. */
const FULL = 2 ** 20

/** Takes the rows of a page: so many at most, and no more than fit, but always one. `next` begins the page after it. */
export function fillPage<Row extends { payload: string }>(rows: Iterable<Row>, limit: number) {
  const page: Row[] = []
  let size = 0
  for (const row of rows) {
    size += Buffer.byteLength(row.payload)
    if (page.length === limit || (page.length && size > FULL)) return { page, next: row }
    page.push(row)
  }
  return { page }
}
