import {
  fetchAccounts,
  fetchCategories,
  getCachedAccounts,
  getCachedCategories,
} from '@/link/metadata/entry-metadata'
import { live } from '@/storage/live'
import { useRequest } from '@/ui/use-request'
import { isEligibleAccount, type PlanChoices } from './plan-form'

/** The categories and accounts of the book that a plan may use. */
export function usePlanChoices() {
  const { ask } = useRequest()
  const choices = live((): PlanChoices => ({
    categories: getCachedCategories(),
    accounts: getCachedAccounts().filter(isEligibleAccount),
  }))

  const load = () => ask(() => Promise.all([fetchCategories(), fetchAccounts()]))
  void load()

  return { choices, load }
}
