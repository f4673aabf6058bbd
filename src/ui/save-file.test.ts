/*
 * Checks the ways in which saveFile hands over a file: as a download through a link, or through
 * the share sheet when navigator says that the application runs from the home screen. Clicks on
 * links are counted as downloads, and the result must tell whether the person took the file.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { confirmDialog, globalDialog } from './dialogs/dialogs'
import { saveFile } from './save-file'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const statement = new Blob(['日期'], { type: 'text/csv' })

test('a file can still be fetched after the click, and leaves nothing behind', async () => {
  vi.useFakeTimers()
  const release = vi.spyOn(URL, 'revokeObjectURL')
  expect(await saveFile('五月.csv', statement)).toBe(true)
  // The address has to live on after the click; the timer of 1000 ms then releases it and removes
  // the link.
  expect(release).not.toHaveBeenCalled()
  vi.runAllTimers()
  expect(release).toHaveBeenCalledOnce()
  expect(document.querySelector('a')).toBeNull()
})

/**
 * saveFile goes by the name of the error: AbortError means that the person declined,
 * NotAllowedError asks for another tap, and another name leads to the download.
 */
const closed = new DOMException('Abort due to cancellation of share.', 'AbortError')
const late = new DOMException('The request is not allowed.', 'NotAllowedError')
const broken = new DOMException('The file cannot be shared.', 'DataError')

test.each([
  ['is taken there', { canShare: true }, { taken: true, downloads: 0 }],
  [
    'is not taken when the sheet is closed',
    { canShare: true, failure: closed },
    { taken: false, downloads: 0 },
  ],
  [
    'is downloaded when the sheet does not open',
    { canShare: true, failure: broken },
    { taken: true, downloads: 1 },
  ],
  ['is downloaded when the sheet takes no such file', { canShare: false }, { taken: true, downloads: 1 }],
])(
  'on the home screen of an iPhone a file goes to the share sheet, and %s',
  async (_, phone, { taken, downloads }) => {
    const { canShare, failure } = phone as { canShare: boolean; failure?: Error }
    const share = async () => {
      if (failure) throw failure
    }
    // The whole navigator is replaced, so it has just what saveFile reads; standalone leads it to
    // the share sheet.
    vi.stubGlobal('navigator', { standalone: true, canShare: () => canShare, share })
    const download = vi.spyOn(HTMLAnchorElement.prototype, 'click')
    expect(await saveFile('五月.csv', statement)).toBe(taken)
    expect(download).toHaveBeenCalledTimes(downloads)
  },
)

// Each attempt to share uses up one failure. With one, the second attempt succeeds; with two, the
// second failure brings no further question and the file is downloaded.
test.each([
  ['and goes to the sheet', [late], { taken: true, downloads: 0 }],
  ['and is downloaded when that is still too late', [late, late], { taken: true, downloads: 1 }],
])('a file that took long wants one more tap, %s', async (_, failures, { taken, downloads }) => {
  const share = async () => {
    const failure = failures.shift()
    if (failure) throw failure
  }
  vi.stubGlobal('navigator', { standalone: true, canShare: () => true, share })
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click')
  // Not awaited yet: saveFile waits for the dialog, which is confirmed only below.
  const saved = saveFile('五月.csv', statement)
  await vi.waitUntil(() => globalDialog.visible)
  confirmDialog()
  expect(await saved).toBe(taken)
  expect(download).toHaveBeenCalledTimes(downloads)
})
