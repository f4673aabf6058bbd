/** Some browsers fetch the file only after the click. */
const FETCHED_AFTER_MS = 1000

/** Hands a file to the person, and tells whether they took it. */
export async function saveFile(name: string, content: Blob): Promise<boolean> {
  const files = [new File([content], name, { type: content.type })]
  if (showsDownloadsInPlace() && navigator.canShare?.({ files })) {
    try {
      await navigator.share({ files })
      return true
    } catch (error) {
      // Whoever closes the share sheet has changed their mind.
      if ((error as Error).name === 'AbortError') return false
    }
  }
  download(name, content)
  return true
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
