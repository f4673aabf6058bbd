import { codeOf } from '@/base/failure'
import { useDeed, type Deed } from '@/ui/use-deed'
import { usePrivacy } from './use-privacy'

/** The server has forgotten the unlock: a restart ends it. */
const LOCKED = 'CONSOLE_LOCKED'

/** `useDeed` for what only the unlocked may do. Whoever is locked is asked to unlock, and can press again then. */
export function useUnlockedDeed(ways?: Parameters<typeof useDeed>[0]): Deed {
  const { isPrivilegeUnlocked, open2FAUnlockModal } = usePrivacy()
  const { attempt, ...deeds } = useDeed(ways)

  const attemptUnlocked: Deed['attempt'] = async (failed, deed, otherwise, about) => {
    let isLocked = !isPrivilegeUnlocked.value
    const work: typeof deed = async (current) => {
      try {
        await deed(current)
      } catch (error) {
        if (codeOf(error) !== LOCKED) throw error
        isLocked = true
      }
    }
    const isDone = !isLocked && (await attempt(failed, work, otherwise, about)) && !isLocked
    if (isLocked) open2FAUnlockModal()
    return isDone
  }

  return { ...deeds, attempt: attemptUnlocked }
}
