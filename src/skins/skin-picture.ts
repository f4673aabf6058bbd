import type { SkinCatalogRow } from '@/ledger/skins/skin-row'

/** The header of a skin as a background. Its picture lies under a fade, so that what stands at its left can be read. */
export const skinPicture = ({
  theme_tokens: { headerBg, headerBgImage },
}: Pick<SkinCatalogRow, 'theme_tokens'>) =>
  headerBgImage
    ? `linear-gradient(to right, rgb(0 0 0 / 45%), transparent 75%), url('${headerBgImage}') right / cover, ${headerBg}`
    : headerBg

/** The ornaments one by one. */
export const ornamentsOf = ({ deco }: Pick<SkinCatalogRow, 'deco'>) => deco.split(' ').filter(Boolean)
