import { Type, type Static } from 'typebox'
import { ZeroOrOne } from '../fields'
import { Platform } from '../releases'

const INCOMPLETE = { minLength: 1, otherwise: '请完整填写版本号、版本名与下载链接' }
const VersionCode = Type.Integer({
  minimum: 1,
  maximum: Number.MAX_SAFE_INTEGER,
  otherwise: '版本号必须是大于 0 的整数',
})

/** What operators write of a release. */
export type ReleaseFields = Static<typeof ReleaseFields>
export const ReleaseFields = Type.Object({
  version_code: VersionCode,
  version_name: Type.String(INCOMPLETE),
  platform: Platform,
  file_size: Type.String(),
  title: Type.String(),
  /** Empty for a release that never had a package. */
  download_url: Type.String(),
  backup_download_url: Type.String(),
  release_notes: Type.String(),
  is_force: ZeroOrOne,
  is_published: ZeroOrOne,
})

/** A release that the server shall build by itself. */
export type BuildRequest = Static<typeof BuildRequest>
export const BuildRequest = Type.Object({
  platform: Platform,
  version_name: Type.String(),
  version_code: VersionCode,
  title: Type.String(),
  release_notes: Type.String(),
  is_force: ZeroOrOne,
})

export type BuildQuestion = Static<typeof BuildQuestion>
export const BuildQuestion = Type.Object({ task_id: Type.String() })

export interface BuildProgress {
  status: 'pending' | 'running' | 'success' | 'failed'
  current_step: string
  /** All lines so far. */
  logs: string[]
  /** Of the package, once it is there. */
  download_url: string
  backup_download_url: string
  file_size: string
  /** Why it failed. */
  error: string
}
