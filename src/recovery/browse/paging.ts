const PAGE_SIZE = 10

/** An empty list has one page, too. */
export const countPages = (list: unknown[]) => Math.max(1, Math.ceil(list.length / PAGE_SIZE))

export const pageOf = <Item>(list: Item[], page: number) =>
  list.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE)
