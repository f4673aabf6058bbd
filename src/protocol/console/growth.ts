import { Type, type Static } from 'typebox'

export type InvitationsQuestion = Static<typeof InvitationsQuestion>
export const InvitationsQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
  search: Type.Optional(Type.String()),
  status: Type.Optional(Type.Enum(['registered', 'downloaded'], { otherwise: '流转状态无效' })),
})

/** Somebody came by a person's code: to an account, or to a download so far. */
export interface InviteRecord {
  id: string
  inviter_nickname: string
  inviter_username: string
  invite_code: string
  invitee_nickname: string
  /** Of a visitor, the address that they came from. */
  invitee_username: string
  status: 'REGISTERED' | 'DOWNLOADED'
  status_label: string
  reward_status: string
  created_at: string
}

export interface InviteStats {
  /** Everybody who has a code. */
  total_inviters: number
  total_registered: number
  /** By whomever. */
  total_invite_downloads: number
  /** The share of the registered among all records, such as `66.7%`. */
  conversion_rate: string
}

export type DownloadsQuestion = Static<typeof DownloadsQuestion>
export const DownloadsQuestion = Type.Object({
  page: Type.Optional(Type.Integer()),
  page_size: Type.Optional(Type.Integer()),
  search: Type.Optional(Type.String()),
  platform: Type.Optional(Type.String()),
})

export interface DownloadLogRow {
  id: number
  username: string
  /** Not so of a visitor. */
  is_registered: boolean
  ip_address: string
  /** How often this person, or this visitor's device, had downloaded by then. */
  download_count: number
  platform: string
  version_code: string
  invite_code: string
  user_agent: string
  created_at: string
}

export interface DownloadStats {
  total_pv: number
  /** A device is its address and its browser. */
  unique_uv: number
  today_downloads: number
  /** The share of those by people who were signed in. */
  registered_ratio: string
}

export interface GrowthPage<Row, Stats> {
  is_masked: boolean
  items: Row[]
  total: number
  page: number
  total_pages: number
  /** Of all there are, whatever was looked for. */
  stats: Stats
}
