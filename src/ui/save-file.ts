import { showAppConfirm } from './dialogs/dialogs'

/** Some browsers fetch the file only after the click. */
const FETCHED_AFTER_MS = 1000

/** Hands a file to the person, and tells whether they took it. */
export async function saveFile(name: string, content: Blob): Promise<boolean> {
  const files = [new File([content], name, { type: content.type })]
  if (showsDownloadsInPlace() && navigator.canShare?.({ files })) {
    const isTaken = await share(files)
    if (isTaken !== undefined) return isTaken
  }
  download(name, content)
  return true
}

/** Gives nothing when the sheet does not open. */
async function share(files: File[], isAsked = false): Promise<boolean | undefined> {
  try {
    await navigator.share({ files })
    return true
  } catch (error) {
    const { name } = error as Error
    // Whoever closes the share sheet has changed their mind.
    if (name === 'AbortError') return false
    // It opens only for some seconds after a tap, and a large file takes longer.
    if (name !== 'NotAllowedError' || isAsked) return undefined
    const isWanted = await showAppConfirm('文件已准备好，请选择保存的位置。', '保存文件', '📦', '保存')
    return isWanted && share(files, true)
  }
}

/** On an iPhone's home screen a download takes the place of the application, and nothing leads back. */
const showsDownloadsInPlace = () => (navigator as { standalone?: boolean }).standalone === true

function download(name: string, content: Blob) {
  const address = URL.createObjectURL(content)
  const link = Object.assign(document.createElement('a'), { href: address, download: name, hidden: true })
  document.body.append(link)
  link.click()
  setTimeout(() => {
    link.remove()
    URL.revokeObjectURL(address)
  }, FETCHED_AFTER_MS)
}
