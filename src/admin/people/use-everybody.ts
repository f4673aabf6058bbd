import { computed } from 'vue'
import { ask } from '@/link/requests/ask'
import type { AdminUserRow, PeopleQuestion } from '@/protocol/console/people'
import { useGuarded } from '../privacy/use-guarded'

/** As many as the server names at once. */
const MOST_AT_ONCE = 100

/** All who have an account, for a dialog in which one of them is chosen. They are asked for once it is shown. */
export function useEverybody(isShown: () => boolean, role?: PeopleQuestion['role']) {
  const { answer, failure, again } = useGuarded(
    (signal) => (isShown() ? readEverybody(role, signal) : undefined),
    '检索用户失败',
  )
  return { people: computed(() => answer.value ?? []), failure, again }
}

async function readEverybody(role: PeopleQuestion['role'], signal: AbortSignal) {
  const people: AdminUserRow[] = []
  for (let page = 1, pages = 1; page <= pages; page++) {
    const query = { role, page, page_size: MOST_AT_ONCE }
    const { data } = await ask('GET /api/admin/users/search', { query }, '检索用户失败', { signal })
    people.push(...data.items)
    pages = data.total_pages
  }
  return people
}
