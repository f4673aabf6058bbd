import { shallowRef } from 'vue'
import type { OfflineRecovery } from '../browse/use-offline-recovery'

interface Restore<Report> {
  prepare(): Promise<Report>
  /** Gives what the person reads afterwards. */
  apply(report: Report): Promise<string>
}

/** Something of a package that comes back in two steps: the person reads a report, and agrees to it. */
export function useRestore<Report>({ act, notice }: OfflineRecovery, { prepare, apply }: Restore<Report>) {
  const report = shallowRef<Report>()

  const check = () =>
    act(async (current) => {
      report.value = await current(prepare())
    })

  const confirm = () =>
    act(async (current) => {
      notice.value = await current(apply(report.value!))
      report.value = undefined
    })

  return { report, check, confirm, putAway: () => (report.value = undefined) }
}
