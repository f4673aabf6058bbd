import archives from './official-archives.json'

/** A skin that comes with the application as a file, for people to wear, to open and to change. */
export interface OfficialSkinPack {
  id: OfficialPackId
  name: string
  description: string
  /** Addresses of its picture and its archive, from the root. */
  preview: string
  archive: string
  /** The archive's size, and the digests of the archive and of the package in it. */
  bytes: number
  sha256: string
  packageDigest: string
}

export type OfficialPackId = keyof typeof NAMES

const NAMES = {
  'chrome-record': '铬光唱片',
  'cinnabar-strata': '朱砂岩层',
  'cyanotype-herbarium': '蓝晒标本',
  'opal-tidepool': '琉璃潮池',
  'paper-city': '纸构城市',
}

export const OFFICIAL_SKIN_PACKS = (Object.keys(NAMES) as OfficialPackId[]).map((id): OfficialSkinPack => ({
  id,
  name: NAMES[id],
  description: `${NAMES[id]} · 材质与构图系列。背景由脚本绘制，配色与排版由禾禾记账设计。`,
  preview: `/assets/skin-packs/${id}.webp`,
  archive: `/assets/skin-packs/${id}-1.0.0.zip`,
  ...archives[id],
}))
