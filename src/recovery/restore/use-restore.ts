import { shallowRef } from 'vue'
import type { OfflineRecovery } from '../browse/use-offline-recovery'

interface Restore<Report, Wishes extends unknown[]> {
  prepare(...wishes: Wishes): Promise<Report>
  /** Gives what the person reads afterwards. */
  apply(report: Report): Promise<string>
}

/** Something of a package that comes back in two steps: the person reads a report, and agrees to it. */
export function useRestore<Report, Wishes extends unknown[]>(
  { act, notice }: OfflineRecovery,
  { prepare, apply }: Restore<Report, Wishes>,
) {
  const report = shallowRef<Report>()

  const check = (...wishes: Wishes) =>
    act(async (current) => {
      report.value = await current(prepare(...wishes))
    })

  const confirm = () =>
    act(async (current) => {
      notice.value = await current(apply(report.value!))
      report.value = undefined
    })

  return { report, check, confirm, putAway: () => (report.value = undefined) }
}
