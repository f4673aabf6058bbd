import { computed, ref } from 'vue'
import type { Side } from './side-texts'

/** What a person may put right before the change of this device is sent again. */
export interface Corrections {
  amount: string
  trans_date: string
  notes: string
}

/** The fields as this device has them, with what the person typed over them. */
export function useCorrections(local: () => Side | undefined) {
  const typed = ref<Partial<Corrections>>({})
  const original = computed((): Corrections => {
    const { amount, trans_date, notes } = local() ?? {}
    return { amount: String(amount ?? ''), trans_date: trans_date ?? '', notes: notes ?? '' }
  })
  const corrections = computed((): Corrections => ({ ...original.value, ...typed.value }))

  function correct(field: keyof Corrections, value: string) {
    typed.value = { ...typed.value, [field]: value }
  }

  function forgetCorrections() {
    typed.value = {}
  }

  const correctedFields = computed((): Partial<Corrections> | undefined => {
    const changed = Object.entries(typed.value).filter(
      ([field, value]) => value !== original.value[field as keyof Corrections],
    )
    return changed.length ? Object.fromEntries(changed) : undefined
  })

  return { corrections, correctedFields, correct, forgetCorrections }
}
