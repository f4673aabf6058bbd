import { listen } from '@/platform/events'
import { refreshEntryMetadata } from './metadata/entry-metadata'
import { lockPrivileges } from './login/privileges'
import { setMetadataRefreshHandler } from './requests/book-fetch'

/** Lets the parts of the link hear of each other, and of the app lock. The result ends the latter. */
export function installLink(): () => void {
  setMetadataRefreshHandler(refreshEntryMetadata)
  return listen('cq:app-locked', lockPrivileges)
}
