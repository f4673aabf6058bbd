import { androidBridge, askShell, desktopBridge } from '@/platform/bridges'
import { IS_ADMIN_CONSOLE, WEB_ENTRY_ID } from '@/platform/run-mode'

// Where the text that holds the login token lives: in the secure store of the shell around the page, else in the
// tab's session storage. The web-entry page and the operators' console keep it nowhere.

const TAB_KEY = 'cq_cloud_session_v1'

export const livesInPageOnly = IS_ADMIN_CONSOLE || Boolean(WEB_ENTRY_ID)

export const hasSecureStore = () => Boolean(secureCredentialStore())

/** The stored text; throws when the store can't be read now. */
export function readCredentialText(): string | null | undefined {
  const secure = secureCredentialStore()
  return secure ? secure.read() : sessionStorage.getItem(TAB_KEY)
}

/** Stores the text and tells whether it can be read back. */
export function writeCredentialText(text: string): boolean {
  try {
    const secure = secureCredentialStore()
    if (secure) {
      sessionStorage.removeItem(TAB_KEY)
      return secure.write(text) && secure.read() === text
    }
    if (livesInPageOnly) return false
    sessionStorage.setItem(TAB_KEY, text)
    return sessionStorage.getItem(TAB_KEY) === text
  } catch {
    return false
  }
}

export function clearCredentialText() {
  if (!IS_ADMIN_CONSOLE) sessionStorage.removeItem(TAB_KEY)
  askShell(() => secureCredentialStore()?.write(''))
}

export function forgetTabCredential() {
  sessionStorage.removeItem(TAB_KEY)
}

function secureCredentialStore() {
  for (const shell of [androidBridge(), desktopBridge()]) {
    if (!shell?.readSecureCredential || !shell.writeSecureCredential) continue
    return {
      read: () => shell.readSecureCredential!(),
      write: (text: string) => shell.writeSecureCredential!(text) === true,
    }
  }
  return undefined
}
