import { ref, shallowRef } from 'vue'
import { kept } from './kept'
import type { PageName } from './pages'

export interface Place<Name extends string = PageName> {
  page: Name
  /** Whom it is about, on the page of one person. */
  userId?: string
}

/** Where the operator is in the console. */
export const useNavigation = kept(() => {
  const place = shallowRef<Place>({ page: 'cockpit' })
  /** Where they were before. */
  const former = shallowRef(place.value)
  const openings = ref(0)
  /** What the open page is about, once it knows: the last step of the way that stands in the header. */
  const subject = ref('')

  /** The page begins anew, also when it is open already. */
  function switchTab(page: PageName, userId?: string) {
    former.value = place.value
    place.value = { page, userId }
    openings.value++
    subject.value = ''
  }

  return { place, former, openings, subject, switchTab }
})
