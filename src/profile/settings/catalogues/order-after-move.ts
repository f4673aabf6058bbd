/** What stands where after one entry has moved a place up or down. */
export function orderAfterMove(entries: { id: string }[], place: number, step: 1 | -1) {
  const ids = entries.map(({ id }) => id)
  const [moved] = ids.splice(place, 1)
  ids.splice(place + step, 0, moved!)
  return ids.map((id, sort_order) => ({ id, sort_order }))
}
