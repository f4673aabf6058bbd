import { validateSkinPackage } from '../package/validate'
import { writeSkinZip } from '../package/zip/write-skin-zip'

/** What an author begins with. */
export const STARTER_SKIN_PACKAGE = {
  schema: 'hehe-skin/v1',
  manifest: {
    id: 'quiet-ocean',
    name: '静海',
    version: '1.0.0',
    author: '你的名字',
    description: '深蓝背景与暖黄色强调色。修改名称、作者及 theme 即可开始制作。',
    license: 'MIT',
    tag: '清爽海风',
  },
  theme: {
    isDark: true,
    headerBg: 'linear-gradient(135deg, #16324f 0%, #234d65 100%)',
    headerText: '#ffffff',
    accent: '#ffd166',
    accentText: '#172536',
    tabActive: '#805600',
  },
  assets: {},
}

/** It names every colour that can be changed, also those that come by default. */
export const writeStarterZip = async () => writeSkinZip(await validateSkinPackage(STARTER_SKIN_PACKAGE))
