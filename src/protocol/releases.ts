import { Type, type Static } from 'typebox'

export const Platform = Type.String({ minLength: 1, maxLength: 40, otherwise: '请说明是哪个平台' })
const Words = Type.String({ maxLength: 1_000 })

/** One release of the application, for one platform or for `all`. */
export interface AppVersionRecord {
  id: number
  version_code: number
  version_name: string
  platform: string
  /** As it is shown, such as `5.0 MB`. */
  file_size: string
  title: string
  /** Without a package it is empty. */
  download_url: string
  backup_download_url: string
  release_notes: string
  /** 1 when everybody must install it. */
  is_force: number
  is_published: number
  created_at: string
  release_date: string
}

/** Tells that the server is there, and which one. */
export interface ServerHealth {
  status: 'ok'
  service: string
  version: string
  /** As in the feed. */
  past: string
}

/** Asked for `all`, the newest release of any platform counts. */
export type VersionQuestion = Static<typeof VersionQuestion>
export const VersionQuestion = Type.Object({
  current_code: Type.Integer({ minimum: 0, otherwise: '当前版本号无效' }),
  platform: Platform,
})

export interface VersionAnswer {
  has_update: boolean
  latest_version: AppVersionRecord | null
}

export type HistoryQuestion = Static<typeof HistoryQuestion>
export const HistoryQuestion = Type.Object({ platform: Type.Optional(Platform) })

/** Tells that someone downloads a package. */
export type DownloadReport = Static<typeof DownloadReport>
export const DownloadReport = Type.Object(
  {
    platform: Platform,
    version_code: Words,
    invite_code: Type.Optional(Words),
    user_agent: Words,
  },
  { otherwise: '下载信息无效' },
)
