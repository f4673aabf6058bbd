export interface AvatarPreset {
  /** Stored as the choice: no two presets have the same. */
  emoji: string
  name: string
  /** The class of its ground. */
  bg: string
}

export const DEFAULT_AVATAR = '🐻'

const CODER = '\u{1F468}\u200D\u{1F4BB}'

// Joined emoji are written as escapes: the joiner in them can't be seen, and is soon lost.
export const AVATAR_GROUPS = [
  group('🐾 萌宠动物系列', [
    ['暖阳小熊', DEFAULT_AVATAR, 'bg-amber-100'],
    ['软萌猫咪', '🐱', 'bg-orange-100'],
    ['元气柴犬', '🐶', 'bg-yellow-100'],
    ['赤色灵狐', '🦊', 'bg-rose-100'],
    ['憨憨竹熊', '🐼', 'bg-emerald-100'],
    ['无忧考拉', '🐨', 'bg-teal-100'],
    ['威风猛虎', '🐯', 'bg-amber-200'],
    ['森林之王', '🦁', 'bg-yellow-200'],
    ['甜心白兔', '🐰', 'bg-pink-100'],
    ['机灵小猴', '🐵', 'bg-stone-200'],
    ['极地绅士', '🐧', 'bg-sky-100'],
    ['福气小猪', '🐷', 'bg-pink-200'],
  ]),
  group(`${CODER} 极客与职业系列`, [
    ['极客极客', CODER, 'bg-indigo-100'],
    ['敏捷女神', '\u{1F469}\u200D\u{1F4BB}', 'bg-purple-100'],
    ['星际探索', '\u{1F9D1}\u200D\u{1F680}', 'bg-blue-100'],
    ['侦探大师', '\u{1F575}\uFE0F\u200D\u2642\uFE0F', 'bg-slate-200'],
    ['星级大厨', '\u{1F468}\u200D\u{1F373}', 'bg-orange-100'],
    ['美学画师', '🎨', 'bg-fuchsia-100'],
  ]),
  group('✨ 潮流徽章与印记', [
    ['无畏火箭', '🚀', 'bg-cyan-100'],
    ['璀璨辰星', '⭐', 'bg-amber-100'],
    ['自律之火', '🔥', 'bg-red-100'],
    ['极速核能', '⚡', 'bg-yellow-100'],
    ['永恒之钻', '💎', 'bg-sky-200'],
    ['荣耀冠冕', '👑', 'bg-amber-200'],
  ]),
]

const PRESETS = AVATAR_GROUPS.flatMap(({ presets }) => presets)

export const tintOf = (avatar: string) => PRESETS.find(({ emoji }) => emoji === avatar)?.bg ?? 'bg-amber-100'

/** An avatar is an emoji, or the address of a picture. */
export const isPicture = (avatar: string) => /^(https?:\/\/|\/|data:image\/|blob:)/.test(avatar)

function group(title: string, presets: [name: string, emoji: string, bg: string][]) {
  return { title, presets: presets.map(([name, emoji, bg]): AvatarPreset => ({ name, emoji, bg })) }
}
