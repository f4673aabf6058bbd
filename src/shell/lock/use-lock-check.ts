import { Failure } from '@/ledger/failure'
import { LockRefusal } from '@/platform/app-lock/lock-refusal'
import { useRequest } from '@/ui/use-request'

/** One check of the lock at a time. It tells whether the lock was opened or changed, and else why not. */
export function useLockCheck() {
  const { busy, failure, act, drop } = useRequest()
  const check = (work: () => Promise<void>, otherwise: string) =>
    act(() => work().catch(tellRefusal), otherwise)
  return { busy, failure, check, forget: drop }
}

function tellRefusal(error: unknown): never {
  throw error instanceof LockRefusal ? new Failure(error.message) : error
}
