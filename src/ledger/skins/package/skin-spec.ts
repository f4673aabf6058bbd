/** What the format of packages allows. The page, the server and the scripts all go by it. */
export const SKIN_SPEC = {
  schema: 'hehe-skin/v1',
  /** Of the package as compact JSON; a file may not be larger either. */
  maxPackageBytes: 2 * 2 ** 20,
  maxAssetBytes: 256 * 2 ** 10,
  maxAssetTotalBytes: 2 ** 20,
  maxAssets: 8,
  /** The longest side of a picture, in pixels. */
  maxImageDimension: 2048,
  zip: { maxEntries: 12, maxExpandedBytes: 2 * 2 ** 20, maxManifestBytes: 64 * 2 ** 10 },
  licenses: ['MIT', 'CC0-1.0', 'CC-BY-4.0', 'all-rights-reserved'],
  /** What a theme may colour, with the style variable that takes it. A `background` may be a gradient, too. */
  tokens: {
    headerBg: { css: '--cq-header-bg', kind: 'background', default: '#16324f' },
    headerText: { css: '--cq-header-text', kind: 'color', default: '#ffffff' },
    headerSubText: { css: '--cq-header-subtext', kind: 'color', default: '#dce7f2' },
    accent: { css: '--cq-accent', kind: 'color', default: '#ffd166' },
    accentText: { css: '--cq-accent-text', kind: 'color', default: '#172536' },
    border: { css: '--cq-divider', kind: 'color', default: '#456381' },
    chartSegBg: { css: '--cq-chart-seg-bg', kind: 'background', default: '#294867' },
    chartSegActive: { css: '--cq-chart-seg-active-bg', kind: 'background', default: '#ffd166' },
    chartSegActiveText: { css: '--cq-chart-seg-active-text', kind: 'color', default: '#172536' },
    assetCardBg: { css: '--cq-asset-card-bg', kind: 'background', default: '#16324f' },
    assetCardText: { css: '--cq-asset-card-text', kind: 'color', default: '#ffffff' },
    assetCardSubText: { css: '--cq-asset-card-subtext', kind: 'color', default: '#dce7f2' },
    assetCardAccent: { css: '--cq-asset-card-accent', kind: 'color', default: '#ffd166' },
    assetCardBorder: { css: '--cq-asset-card-border', kind: 'color', default: '#456381' },
    tabActive: { css: '--cq-tab-active', kind: 'color', default: '#805600' },
    cardBg: { css: '--cq-card-bg', kind: 'background', default: '#16324f' },
  },
} as const

export type SkinToken = keyof typeof SKIN_SPEC.tokens

export const SKIN_TOKENS = Object.keys(SKIN_SPEC.tokens) as SkinToken[]

/** What a picture may be called. In an archive this is also where it lies. */
export const PICTURE_NAME = /^images\/[\w-]{1,60}\.(png|jpe?g|webp)$/
