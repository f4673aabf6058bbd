import { useRequest } from '@/ui/use-request'

/** One check of the lock at a time. It tells whether the lock was opened or changed, and else why not. */
export function useLockCheck() {
  const { busy, failure, act: check, drop: forget } = useRequest()
  return { busy, failure, check, forget }
}
