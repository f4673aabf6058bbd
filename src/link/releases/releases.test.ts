/*
 * Checks that release addresses are made absolute for this device, and that a failed download
 * count does not throw.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, refusal } from '../test-household'
import { checkAppVersion, fetchVersionHistory, trackDownload } from './releases'

beforeEach(emptyDevice)

test('packages have an address that this device can open', async () => {
  // One address is a bare path and gets the page's origin in front; the other is absolute, not on
  // localhost, and must come through unchanged.
  const release = { download_url: '/download/hehe.apk', backup_download_url: 'https://example.test/hehe.apk' }
  const opened = { ...release, download_url: `${location.origin}/download/hehe.apk` }
  answerRequests({
    'GET /api/system/version/check': { has_update: true, latest_version: release },
    'GET /api/system/version/history': [release],
  })
  expect(await checkAppVersion()).toEqual({ has_update: true, latest_version: opened })
  expect(await fetchVersionHistory('android')).toEqual([opened])
})

test('a download that cannot be counted goes on', async () => {
  // Keeps the expected warning out of the test output.
  vi.spyOn(console, 'warn').mockReturnValue()
  answerRequests({ 'POST /api/system/version/download-track': refusal(503) })
  const report = { platform: 'android', version_code: '360', user_agent: '' }
  expect(await trackDownload(report)).toEqual({ status: 'error' })
})
