import { Type, type Static } from 'typebox'

/** The skins that ship with the application. */
export type BuiltinSkin = Static<typeof BuiltinSkin>
export const BuiltinSkin = Type.Enum([
  'omni_boy',
  'omni_basketball',
  'omni_scooter',
  'omni_baseball',
  'omni_dance',
  'omni_runner',
  'omni_anchor',
  'omni_life',
  'space',
  'amber_gold',
  'matcha',
  'aurora',
  'sunset',
  'cherry',
  'cyberpunk',
  'mountain',
  'cat_cafe',
  'obsidian',
  'forbidden_crimson',
  'celadon_porcelain',
  'titanium_black_gold',
  'deep_ocean',
  'monet_garden',
  'golden_harvest',
  'moonlit_bamboo',
  'vaporwave_sunset',
  'cheese_bakery',
  'galaxy_odyssey',
])
