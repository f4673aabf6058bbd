import { APP_DEFAULT_VERSION_CODE, APP_DEFAULT_VERSION_NAME } from '@/base/release'
import type { AppVersionRecord } from '@/protocol/releases'

type Numbered = Pick<AppVersionRecord, 'version_code' | 'version_name'>

/** Phones run this one, whether or not the archive knows it: they take nothing older. */
const PRESENT: Numbered = { version_code: APP_DEFAULT_VERSION_CODE, version_name: APP_DEFAULT_VERSION_NAME }

const NUMBERS = /(\d+)\.(\d+)\.(\d+)/

const findNewest = (releases: readonly Numbered[]) =>
  [...releases, PRESENT].reduce((newest, one) => (one.version_code > newest.version_code ? one : newest))

/** For a release that is entered by hand: its name follows from its code, so that 1234 is v12.3.4. */
export function nextEntry(releases: readonly Numbered[]): Numbered {
  const version_code = findNewest(releases).version_code + 1
  const [major, minor, patch] = [
    Math.floor(version_code / 100),
    Math.floor(version_code / 10) % 10,
    version_code % 10,
  ]
  return { version_code, version_name: `v${major}.${minor}.${patch}` }
}

/** For a package: its name follows that of the newest release. */
export function nextPackage(releases: readonly Numbered[]): Numbered {
  const { version_code, version_name } = findNewest(releases)
  const found = NUMBERS.exec(version_name) ?? NUMBERS.exec(PRESENT.version_name)!
  const [major, minor, patch] = found.slice(1).map(Number) as [number, number, number]
  return { version_code: version_code + 1, version_name: `v${major}.${minor}.${patch + 1}` }
}
