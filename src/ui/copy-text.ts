import { showAppAlert } from './dialogs/dialogs'
import { showToast } from './dialogs/toast'

/** Puts a text on the clipboard, and tells whether it is there: a browser may have none, or refuse. */
export async function writeClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch (error) {
    console.warn('[Clipboard]', error)
    return false
  }
}

/** Copies a text for the person, and says what became of it. */
export async function copyText(text: string, success: string) {
  if (await writeClipboard(text)) showToast(success)
  else await tellNotCopied(text)
}

/** Shows the text, so that it can be copied by hand. */
export const tellNotCopied = (text: string) =>
  showAppAlert(`浏览器没有允许复制，请手动选择：\n${text}`, '没有复制', '⚠️')
