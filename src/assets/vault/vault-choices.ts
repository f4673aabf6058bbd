import { scopedStorageKey } from '@/link/copies/scoped-keys'
import { remember } from '@/platform/remember'
import { live, tellChange } from '@/storage/live'

/** A switch that each person has on this device, on until they turn it off. */
export function keepChoice(name: string) {
  const key = () => scopedStorageKey(name, false)
  const chosen = live(() => localStorage.getItem(key()) !== 'false')
  function choose(value: boolean) {
    remember(key(), value)
    tellChange()
  }
  return [chosen, choose] as const
}
