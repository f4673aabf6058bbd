import { appStorage, livesInPageOnly } from '@/platform/app-storage'
import { androidBridge, askShell, desktopBridge } from '@/platform/bridges'
import { isInstalled } from '@/platform/run-mode'
import { readSealedText, removeSealedText, writeSealedText } from '@/platform/sealed-text'

// Where the text that holds the login token lives: in the secure store of the shell around the page, or in that of the
// browser when the page was installed from there, else in the tab's session storage. The web-entry page and the
// operators' console keep it nowhere.

interface SecureStore {
  read(): string
  write(text: string): boolean | Promise<boolean>
}

const TAB_KEY = 'cq_cloud_session_v1'

/** What the browser's store holds. */
let sealed = ''

export const hasSecureStore = () => Boolean(secureCredentialStore())

/** The stored text; throws when the store can't be read now. */
export function readCredentialText(): string | null | undefined {
  const secure = secureCredentialStore()
  return secure ? secure.read() : sessionStorage.getItem(TAB_KEY)
}

/** Stores the text and tells whether it can be read back. */
export async function writeCredentialText(text: string): Promise<boolean> {
  try {
    const secure = secureCredentialStore()
    if (secure) {
      sessionStorage.removeItem(TAB_KEY)
      return (await secure.write(text)) && secure.read() === text
    }
    if (livesInPageOnly) return false
    sessionStorage.setItem(TAB_KEY, text)
    return sessionStorage.getItem(TAB_KEY) === text
  } catch {
    return false
  }
}

export function clearCredentialText() {
  if (!livesInPageOnly) sessionStorage.removeItem(TAB_KEY)
  askShell(() => secureCredentialStore()?.write(''))
}

/** Reads what another page, or an earlier run, has left in the browser's store. One that can't be read is empty. */
export async function readBrowserStore() {
  sealed = await readSealedText().catch(() => '')
}

function secureCredentialStore(): SecureStore | undefined {
  for (const shell of [androidBridge(), desktopBridge()]) {
    if (!shell?.readSecureCredential || !shell.writeSecureCredential) continue
    return {
      read: () => shell.readSecureCredential!(),
      write: (text: string) => shell.writeSecureCredential!(text) === true,
    }
  }
  return !livesInPageOnly && (isInstalled() || sharesLogin()) ? browserStore : undefined
}

/** The tabs beside an installed application use its login: one of their own would end that. */
function sharesLogin() {
  const anchor = appStorage.getItem('cq_token')
  return Boolean(anchor) && sealed.includes(anchor!)
}

const browserStore: SecureStore = {
  read: () => sealed,
  async write(text) {
    if (text) {
      await writeSealedText(text)
      await readBrowserStore()
    } else {
      removeSealedText()
      sealed = ''
    }
    return sealed === text
  },
}
