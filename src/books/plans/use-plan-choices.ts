import {
  fetchAccounts,
  fetchCategories,
  getCachedAccounts,
  getCachedCategories,
} from '@/link/metadata/entry-metadata'
import { live } from '@/storage/live'
import { useAnswer } from '@/ui/use-answer'
import { isEligibleAccount, type PlanChoices } from './plan-form'

/** The categories and accounts of the book that a plan may use. */
export function usePlanChoices() {
  const choices = live((): PlanChoices => ({
    categories: getCachedCategories(),
    accounts: getCachedAccounts().filter(isEligibleAccount),
  }))

  const { again: load } = useAnswer(() => Promise.all([fetchCategories(), fetchAccounts()]))

  return { choices, load }
}
