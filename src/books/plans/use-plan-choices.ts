import { shallowRef } from 'vue'
import { fetchAccounts, fetchCategories, getEntryMetadata } from '@/link/metadata/entry-metadata'
import { useEntryMetadataRefresh } from '@/link/metadata/use-entry-metadata-refresh'
import { isEligibleAccount, type PlanChoices } from './plan-form'

/** The categories and accounts of the book that a plan may use. */
export function usePlanChoices() {
  const choices = shallowRef<PlanChoices>({ categories: [], accounts: [] })

  function take({ categories, accounts }: PlanChoices) {
    choices.value = { categories, accounts: accounts.filter(isEligibleAccount) }
  }

  async function load() {
    try {
      const [categories, accounts] = await Promise.all([fetchCategories(), fetchAccounts()])
      take({ categories, accounts })
    } catch (error) {
      console.warn('Failed to load categories or accounts:', error)
    }
  }

  useEntryMetadataRefresh(take)
  take(getEntryMetadata())
  void load()

  return { choices, load }
}
