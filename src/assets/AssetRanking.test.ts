/*
 * Mounts the asset ranking with a repeated account name, replaces its list and checks the rows
 * that are shown.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import AssetRanking from './AssetRanking.vue'

const rankingOf = (...names: string[]) => names.map((name, amount) => ({ name, amount, percentage: 10 }))

test('of two accounts with the same name none stays behind when the list changes', async () => {
  // The name must repeat: Vue can leave stale rows behind when keys are not unique.
  const ranking = rankingOf('信用卡', '信用卡', '现金')
  const page = mount(AssetRanking, { props: { ranking, format: String } })
  await page.setProps({ ranking: rankingOf('现金', '信用卡', '存折', '黄金') })
  const names = page.findAll('li').map((row) => row.get('.truncate').text())
  expect(names).toEqual(['现金', '信用卡', '存折', '黄金'])
})
