/*
 * Pins the drawing and palette that motifOf and paletteOf give to the badges in BADGE_ROWS, then
 * tries badges with missing or unknown marks. Both functions take the first fitting row of a
 * table, so moving a row in medal.ts can change these results.
 */
import { expect, test } from 'vitest'
import { BADGE_ROWS } from '../badge-rows'
import { motifOf, paletteOf } from './medal'

test('each badge has its own drawing and its colours', () => {
  const medals = BADGE_ROWS.map(({ badges }) =>
    badges.map(([id, , icon]) => `${id} ${motifOf({ id, icon })}, ${paletteOf({ id, icon })}`).join('; '),
  )
  // One string for each row of BADGE_ROWS, with the badges in their order there, so adding, moving
  // or renaming a badge has to be followed here. Two badges may share a drawing: galaxy serves
  // both v10000 and easter_night.
  expect(medals).toEqual([
    's1 sprout, meadow; s3 lightning, sky; s7 flame, ember; s21 diamond, amethyst; s100 mountain, amethyst; s365 shield, honey; s1000 crown, honey; s1500 hourglass, amethyst',
    'v1 flag, coral; v100 droplet, honey; v500 book, sky; v1000 coin_pile, honey; v1024 gear_chip, sky; v5000 chest, honey; v10000 galaxy, night; v20000 supernova, nebula',
    'food_breakfast croissant, ember; food_midnight moon, amethyst; food_drink boba, ember; food_hotpot hotpot, ember; food_coffee coffee, ember; food_cook carrot, meadow; food_100 feast, honey',
    'travel_green train, sky; travel_taxi taxi, honey; travel_trip airplane, sky; travel_overseas globe, sky; travel_car fuel, coral; travel_bike bicycle, honey; travel_outdoor tent, meadow',
    'life_cloth dress, coral; life_book book, sky; life_home home, honey; life_game gamepad, sky; life_movie clapper, amethyst; life_pet paw, honey; life_health lotus, honey; life_toy gift, amethyst',
    'asset_accounts bank, sky; asset_balance scales, honey; asset_debt handshake, honey; asset_budget target, coral; asset_save coin_pile, honey; asset_milestone growth, sky; asset_review clipboard, sky',
    'easter_night galaxy, night; easter_morning bird, honey; easter_lucky red_packet, coral; easter_retro clock, honey; easter_busy bee, honey; easter_holiday fireworks, honey; easter_monthend trophy_flag, honey',
    'event_spring lantern, coral; event_moon mooncake, honey; event_anniv cake, coral; special_pioneer rocket, coral',
  ])
})

// The id alone finds the moon, but its amethyst comes from the icon '🌙', so without an icon the
// palette falls back to honey. '🏃' belongs to no drawing, yet it owns meadow.
test.each([
  [{ id: 'food_midnight' }, 'moon', 'honey'],
  [{ id: 'unheard-of', icon: '🏃' }, 'star', 'meadow'],
  [{}, 'star', 'honey'],
])('%j is drawn as a %s on %s', (badge, motif, palette) => {
  expect([motifOf(badge), paletteOf(badge)]).toEqual([motif, palette])
})
