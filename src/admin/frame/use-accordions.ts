import { reactive, watch } from 'vue'
import { kept } from '../kept'
import { PAGES, type SectionName } from '../pages'
import { useNavigation } from '../use-navigation'

/** Which sections of the sidebar are unfolded: at first all, and always the one whose page has just been opened. */
export const useAccordions = kept(() => {
  const { place } = useNavigation()
  const openAccordions = reactive<Record<SectionName, boolean>>({ growth: true, settings: true })
  watch(place, ({ page }) => {
    const section = PAGES[page].entry?.section
    if (section) openAccordions[section] = true
  })
  return openAccordions
})
