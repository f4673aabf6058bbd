/*
 * Picks the releases that suit a device and rewrites their texts for users. selectReleases keeps
 * the server's order, drops other platforms and repeats, and sends title and notes through the two
 * cleaners. platformBadge stands apart: it labels a platform.
 */
import type { AppVersionRecord } from '@/protocol/releases'

// Operators write titles and notes for themselves as much as for others. Here they become what a user wants to know.

const APP_NAME =
  /禾禾记账\s*(通用\s*)?(Android|鸿蒙\s*HarmonyOS|小米\/澎湃OS)?\s*(正式版|专版|专配优化|定制版)?\s*\(?v?[\d.]+\)?/gi
/**
 * A number without v needs three parts to count as a version: 2.3.0 goes, but 2.5 in a sentence
 * stays.
 */
const VERSION = /[(（]?(v\d+(\.\d+)*|\d+(\.\d+){2,})[)）]?\s*(通用|鸿蒙|小米)?\s*/gi

const TICKETS = 'BUG|TC|TASK|FEAT|FIX'
/**
 * Applied from top to bottom, so phrases precede the words in them: with 数据库 first, SQLite 数据库
 * would become SQLite 数据存储.
 */
const WORDS: [former: RegExp, plain: string][] = [
  [new RegExp(`\\s*\\((${TICKETS})[^)]*\\)`, 'gi'), ''],
  [new RegExp(`【(${TICKETS})[^】]*】`, 'gi'), ''],
  [/\((Peer Transaction|Docker|FastAPI|SQLAlchemy)[^)]*\)/gi, ''],
  [/Peer Transaction/gi, '对账关联'],
  [/FastAPI|Uvicorn|Docker/gi, '云端服务'],
  [/SQLite\s*数据库/gi, '本地数据中心'],
  [/数据库/g, '数据存储'],
  [/后端/g, '系统'],
  [/接口/g, '服务'],
]
const FOR_OPERATORS = /^\s*(SQL|SELECT|INSERT|UPDATE|DROP|ALTER|migration)/i

export function cleanReleaseTitle(title: string | null | undefined, name: string): string {
  if (!title) return `v${name} 功能体验优化`
  const cleaned = title.replace(APP_NAME, '').replace(VERSION, '').trim()
  return cleaned.length < 2 ? `v${name} 体验优化与更新` : cleaned
}

export function cleanReleaseNotes(notes?: string | null): string {
  // Words change before lines are dropped: a line opening with SQLite 数据库 would otherwise match
  // SQL and vanish.
  const plain = WORDS.reduce((text, [former, word]) => text.replace(former, word), notes ?? '')
  return plain
    .split('\n')
    .filter((line) => !FOR_OPERATORS.test(line))
    .join('\n')
    .trim()
}

/** The releases for a device, each version once: the first that the server names. */
export function selectReleases(releases: AppVersionRecord[], device: 'android' | 'harmonyos') {
  const platforms = [
    device,
    'android',
    'mobile',
    'all',
    '',
    ...(device === 'android' ? ['xiaomi', 'hyperos'] : []),
  ]
  const seen = new Set<string | number>()
  const shown: AppVersionRecord[] = []
  for (const release of releases) {
    const name = (release.version_name ?? '').replace(/^v/i, '').trim()
    const isKnown = seen.has(release.version_code) || (name && seen.has(name))
    if (!platforms.includes(release.platform ?? '') || isKnown) continue
    // Noted only once shown, so a release for another platform can't hide a later one with the
    // same version.
    seen.add(release.version_code).add(name)
    shown.push({
      ...release,
      title: cleanReleaseTitle(release.title, name),
      release_notes: cleanReleaseNotes(release.release_notes),
    })
  }
  return shown
}

const PLATFORMS = new Map([
  ['harmonyos', '鸿蒙 HarmonyOS 专版'],
  ['android', 'Android 通用版'],
  ['all', '全平台通用'],
])

export const platformBadge = (platform?: string) => PLATFORMS.get(platform ?? '') ?? platform ?? ''
