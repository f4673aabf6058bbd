import type { Place } from '../use-navigation'

/** What a link needs to know of the pages. */
export type Linked<Name extends string> = Record<Name, { tab?: string; isHub?: boolean; ofPerson?: boolean }>

/** Where the sidebar is hidden, a tab opens with its hub. */
const NARROW = 768

/**
 * The place that a fragment names, as `#backyard?tab=users&sub=detail&user_id=42` does. A page within the tab of others is
 * called by `sub`, or by its own name alone. A tab opens with its first page. There is no place where there is no such page.
 */
export function readDeepLink<Name extends string>(
  fragment: string,
  pages: Linked<Name>,
): Place<Name> | undefined {
  const asked = new URLSearchParams(fragment.slice(fragment.indexOf('?') + 1))
  const tab = asked.get('tab') as Name
  const sub = asked.get('sub') as Name
  const userId = asked.get('user_id')
  const isPage = (name: Name) => Object.hasOwn(pages, name)
  const isWithinTab = isPage(sub) && tabOf(sub, pages) === (isPage(tab) ? tabOf(tab, pages) : tab)
  if (isWithinTab && !pages[sub].ofPerson) return { page: sub }
  if (isWithinTab && userId) return { page: sub, userId }
  if (isPage(tab)) return pages[tab].ofPerson ? undefined : { page: tab }
  const first = firstOf(tab, pages)
  return first && { page: first }
}

function firstOf<Name extends string>(tab: string, pages: Linked<Name>): Name | undefined {
  const names = Object.keys(pages) as Name[]
  const isNarrow = window.innerWidth < NARROW
  return names.find((name) => pages[name].tab === tab && Boolean(pages[name].isHub) === isNarrow)
}

export function writeDeepLink<Name extends string>(
  { page, userId }: Place<Name>,
  pages: Linked<Name>,
): string {
  const tab = tabOf(page, pages)
  const query = new URLSearchParams({ tab })
  if (Object.values<Linked<Name>[Name]>(pages).some((other) => other.tab === tab)) query.set('sub', page)
  if (userId) query.set('user_id', userId)
  return `#backyard?${query}`
}

const tabOf = <Name extends string>(page: Name, pages: Linked<Name>): string => pages[page].tab ?? page
