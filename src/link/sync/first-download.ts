import { computed } from 'vue'
import { live } from '@/storage/live'
import { isRepositoryHydrated } from '@/storage/session'
import { isBookDownloaded } from '@/storage/views'
import { isRemoteAuthRequired } from '../login/credentials'
import { isOnline, progress } from './sync-status'

/**
 * A device on which somebody has just signed in holds nothing of their book yet. Until all of it has come, no screen says
 * that there are no records, or what they come to.
 */
export const useFirstDownload = () => ({
  isAwaited: live(() => isRepositoryHydrated() && !isBookDownloaded()),
  hasFailed: computed(() => progress.failed || !isOnline()),
  /** It goes on after a new login. */
  mustLogIn: live(isRemoteAuthRequired),
})
