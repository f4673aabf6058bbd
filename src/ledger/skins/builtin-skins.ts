// The skins that ship with the application, in the order in which they are offered.

/** Id, name, tag, ornaments, badge, and what the pictures of the companion's movement are called. */
export const characterSkins = [
  ['omni_boy', '禾禾·学院领航者', '专属·学院领航', '🧢 👓 🚀', '👑 专属·学院领航', 'friend_clap'],
  ['omni_basketball', '禾禾·灌篮高手', '专属·活力跃动', '🏀 🔥 👟', '🏀 专属·灌篮高手', 'basketball'],
  ['omni_scooter', '禾禾·滑板少年', '专属·街头潮酷', '🛹 🧢 💨', '🛹 专属·滑板少年', 'friend_scooter'],
  ['omni_baseball', '禾禾·王牌击球手', '专属·王牌击球', '⚾ 🧢 🏆', '⚾ 专属·王牌击球', 'baseball'],
  ['omni_dance', '禾禾·动感街舞', '专属·炫彩节拍', '🎧 🎵 💜', '🎵 专属·动感街舞', 'friend_dance'],
  ['omni_runner', '禾禾·元气领跑', '专属·元气晨跑', '🏃 🌅 💧', '🏃 专属·元气领跑', 'run'],
  ['omni_anchor', '禾禾·财经主播', '专属·财富播报', '🎙️ 📈 💼', '🎙️ 专属·财经主播', 'anchor'],
  ['omni_life', '禾禾·惬意时光', '专属·悠闲日常', '☕ 📖 🍃', '☕ 专属·惬意时光', 'life'],
] as const

/** Id, name, tag, ornaments. */
export const classicSkins = [
  ['space', '浩瀚星穹', '深邃极夜', '🌌 🪐 ✨'],
  ['amber_gold', '琥珀暖金', '经典财富', '✨ 🪙 💎'],
  ['matcha', '京都抹茶', '东方禅意', '🍵 🍃 🎋'],
  ['aurora', '极光暮雪', '北欧冰境', '❄️ 🏔️ 🦌'],
  ['sunset', '落日熔金', '加州霞光', '🌅 🌴 🌊'],
  ['cherry', '浅樱初雪', '柔雾莫兰迪', '🌸 🤍 🍡'],
  ['cyberpunk', '赛博霓虹', '未来潮酷', '🌃 ⚡ 🕹️'],
  ['mountain', '远山晨雾', '水墨灰蓝', '⛰️ 🌫️ 🕊️'],
  ['cat_cafe', '温暖喵咖', '萌宠治愈', '🐱 ☕ 🐾'],
  ['obsidian', '黑曜极境', '纯粹极简', '🖤 ◾ 🌑'],
] as const

/** Id, name, tag, ornaments, category, and the points for 30 days and for good. */
export const wallpaperSkins = [
  ['forbidden_crimson', '紫禁朱华 · 故宫红韵', '国风·典雅尊贵', '🏮 ⛩️ 🪭', 'oriental', 180, 520],
  ['celadon_porcelain', '青花瓷韵 · 千峰翠色', '国风·温润如玉', '🏺 🪷 🐟', 'oriental', 150, 450],
  ['titanium_black_gold', '黑金重力 · 钛金私银', '高奢·私行黑卡', '💳 ⚜️ 🥂', 'luxury', 220, 660],
  ['deep_ocean', '深海秘境 · 亚特兰蒂斯', '科技·深邃极蓝', '🐋 🫧 🔱', 'tech', 160, 480],
  ['monet_garden', '莫奈花园 · 睡莲微风', '艺术·浪漫油画', '🪷 🎨 🌿', 'nature', 160, 480],
  ['golden_harvest', '金秋麦浪 · 丰饶之秋', '暖调·丰收踏实', '🌾 🍂 🧺', 'nature', 120, 360],
  ['moonlit_bamboo', '月夜竹影 · 隐士幽兰', '森系·克制理性', '🎋 🌙 🍃', 'oriental', 140, 420],
  ['vaporwave_sunset', '蒸汽波 · 复古电波', '潮流·赛博落日', '🌴 📼 🌆', 'trend', 180, 520],
  ['cheese_bakery', '芝士奶酪 · 甜蜜烘焙', '治愈·温暖甜点', '🧀 🥐 🍯', 'cozy', 110, 330],
  ['galaxy_odyssey', '星际漫游 · 银河幻想', '科幻·星芒极昼', '🚀 🌠 🪐', 'tech', 200, 600],
] as const

/** The header's three colours, its text, the accent and the text on it, the chosen tab. */
export const headerColours = {
  omni_boy: ['#0B1220', '#1E293B', '#F59E0B', '#FFFFFF', '#FBBF24', '#0F172A', '#F59E0B'],
  omni_basketball: ['#1F0F0A', '#5A2410', '#A3400D', '#FFFFFF', '#FDBA74', '#431407', '#C2410C'],
  omni_scooter: ['#07202B', '#0C4557', '#0B6480', '#FFFFFF', '#67E8F9', '#083344', '#0E7490'],
  omni_baseball: ['#06231B', '#0B4A38', '#04694D', '#FFFFFF', '#6EE7B7', '#022C22', '#047857'],
  omni_dance: ['#22092C', '#5B1673', '#8F1A9C', '#FFFFFF', '#F5C2FD', '#3B0764', '#A21CAF'],
  omni_runner: ['#16210B', '#33500F', '#446C10', '#FFFFFF', '#BEF264', '#1A2E05', '#4D7C0F'],
  omni_anchor: ['#0A1633', '#1E3A8A', '#1F52C4', '#FFFFFF', '#BFDBFE', '#172554', '#1D4ED8'],
  omni_life: ['#241A14', '#57402E', '#7D5527', '#FFFFFF', '#FCD34D', '#292524', '#A04A08'],

  space: ['#0B1026', '#1E1B4B', '#45308F', '#FFFFFF', '#C4B5FD', '#1E1B4B', '#5B3FC4'],
  amber_gold: ['#D97706', '#F59E0B', '#FBBF24', '#451A03', '#78350F', '#FFFFFF', '#D97706'],
  matcha: ['#1C3526', '#2D563C', '#42704A', '#FFFFFF', '#DDF2B8', '#1C3526', '#3C7342'],
  aurora: ['#10263F', '#144A63', '#176B73', '#FFFFFF', '#A7F3E4', '#10263F', '#0F6F80'],
  sunset: ['#571A3C', '#932F22', '#A84A10', '#FFFFFF', '#FDE68A', '#571A3C', '#C2410C'],
  cherry: ['#FBE6EC', '#F8D5DF', '#F4C4D2', '#5A1C33', '#96375A', '#FFFFFF', '#B23561'],
  cyberpunk: ['#14082B', '#480F69', '#8E1463', '#FFFFFF', '#67F0F7', '#14082B', '#A21CAF'],
  mountain: ['#26323F', '#34465A', '#465C70', '#FFFFFF', '#C2DBEC', '#26323F', '#46617A'],
  cat_cafe: ['#3B2520', '#66402E', '#835538', '#FFFFFF', '#FFDDB0', '#3B2520', '#945426'],
  obsidian: ['#0A0A0B', '#18181B', '#323238', '#FFFFFF', '#FFA585', '#18181B', '#18181B'],

  forbidden_crimson: ['#4A0E17', '#7F1D1D', '#991B1B', '#FFFBEB', '#FDE047', '#451A03', '#BE123C'],
  celadon_porcelain: ['#0D2B45', '#15506A', '#1A6B70', '#F4FBFA', '#BDEBE3', '#0D2B45', '#14707C'],
  titanium_black_gold: ['#0B0B0D', '#1E1E22', '#3D3527', '#FAF7F0', '#E9CB7E', '#1C1710', '#7D6120'],
  deep_ocean: ['#031A33', '#063A69', '#095585', '#F0FAFF', '#86E6F5', '#031A33', '#0B6299'],
  monet_garden: ['#26364F', '#40537A', '#565A89', '#FDF9FB', '#F9D3E2', '#2E2A4A', '#5F5CA3'],
  golden_harvest: ['#45260A', '#734210', '#8A5512', '#FFFBEB', '#FDE08A', '#45260A', '#96590C'],
  moonlit_bamboo: ['#0C1F1C', '#173F39', '#29594D', '#F3FAF5', '#CFEBCB', '#0C1F1C', '#2B6B5B'],
  vaporwave_sunset: ['#23104A', '#571D78', '#932B73', '#FFF5FD', '#8DF3F1', '#23104A', '#A32C80'],
  cheese_bakery: ['#4F2C0E', '#7C4812', '#905A10', '#FFFBF0', '#FFE7A3', '#4F2C0E', '#9A5F0E'],
  galaxy_odyssey: ['#090B2B', '#24206A', '#4D2F96', '#F5F3FF', '#B4DCFF', '#090B2B', '#5536B0'],
} as const

/** The three colours of the asset card. */
export const assetCardColours = {
  omni_boy: ['#0B1220', '#1A2639', '#2A3C58'],
  omni_basketball: ['#1F0F0A', '#4A1E0E', '#7C3211'],
  omni_scooter: ['#07202B', '#0B3A49', '#0D5266'],
  omni_baseball: ['#06231B', '#0A3D2F', '#0A5440'],
  omni_dance: ['#22092C', '#47125A', '#6B1A7C'],
  omni_runner: ['#16210B', '#2A420E', '#3B5C12'],
  omni_anchor: ['#0A1633', '#182F70', '#1F45A0'],
  omni_life: ['#241A14', '#46331F', '#654521'],

  space: ['#0F1231', '#2A2468', '#4A3399'],
  amber_gold: ['#78350F', '#92400E', '#B45309'],
  matcha: ['#1C3526', '#2A4F37', '#3A6442'],
  aurora: ['#10263F', '#13425A', '#165C66'],
  sunset: ['#571A3C', '#84293A', '#9C4216'],
  cherry: ['#6B2440', '#8A3453', '#A64A6B'],
  cyberpunk: ['#14082B', '#3A0F5C', '#6E1470'],
  mountain: ['#26323F', '#354656', '#485C6D'],
  cat_cafe: ['#3B2520', '#583728', '#734A31'],
  obsidian: ['#0A0A0B', '#1B1B1F', '#2C2C32'],

  forbidden_crimson: ['#3B0712', '#5B132B', '#92400E'],
  celadon_porcelain: ['#0D2B45', '#13465E', '#185C66'],
  titanium_black_gold: ['#0B0B0D', '#232226', '#4A3F2A'],
  deep_ocean: ['#031A33', '#05305A', '#084A76'],
  monet_garden: ['#26364F', '#3C4A70', '#585486'],
  golden_harvest: ['#45260A', '#66390E', '#7E4D12'],
  moonlit_bamboo: ['#0C1F1C', '#153832', '#234F45'],
  vaporwave_sunset: ['#23104A', '#4B1A70', '#7C2670'],
  cheese_bakery: ['#4F2C0E', '#6D3F11', '#865313'],
  galaxy_odyssey: ['#090B2B', '#201C5C', '#432A85'],
} as const

/** Skins with a light header. Their asset card is dark all the same: its text, second text and accent. */
export const lightSkinCards = {
  amber_gold: ['#FFFBEB', '#FEF3C7', '#FDE047'],
  cherry: ['#FFF7F9', '#FFE4EB', '#FFD3DF'],
} as const

/** The three colours of the cards that a companion stands on. */
export const companionCardColours = {
  omni_boy: ['#0A1128', '#1C2B4B', '#2A3C68'],
  omni_basketball: ['#2A120A', '#5F270F', '#8F3A10'],
  omni_scooter: ['#082631', '#0D4456', '#0F5F76'],
  omni_baseball: ['#072A20', '#0C4938', '#0B634B'],
  omni_dance: ['#2A0C36', '#54166A', '#7C1D8C'],
  omni_runner: ['#1B290D', '#324E11', '#456B13'],
  omni_anchor: ['#0C1B3F', '#1C3782', '#224DB4'],
  omni_life: ['#2C2018', '#523C26', '#765127'],
} as const
