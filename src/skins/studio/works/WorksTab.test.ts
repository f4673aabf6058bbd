import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { testPackage } from '@/ledger/skins/package/test-packages'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import type { SkinWorkState } from '@/protocol/skins'
import { useStudio } from '../use-studio'
import { useWorks } from './use-works'
import WorksTab from './WorksTab.vue'

beforeEach(async () => {
  emptyDevice()
  await signInHere()
})

let studio: ReturnType<typeof useStudio>
let works: ReturnType<typeof useWorks>

const Works = defineComponent(() => {
  studio = useStudio()
  works = useWorks(studio)
  return () => h(WorksTab, { studio, works })
})

const work = (state: SkinWorkState) => ({
  id: `usr_${state}`,
  work: 'evening-sky',
  name: '晚霞',
  version: '1.0.0',
  state,
  review_note: state === 'rejected' ? '太亮' : '',
  author: '小禾',
  license: 'MIT',
})

test.each<[SkinWorkState, string]>([
  ['private', '仅自己可见 提交公开审核 使用此版本 下载并预览 撤回此版本'],
  ['pending', '审核中 使用此版本 下载并预览 撤回此版本'],
  ['approved', '已公开 使用此版本 下载并预览 撤回此版本'],
  ['rejected', '已退回 审核说明：太亮 提交公开审核 使用此版本 下载并预览 撤回此版本'],
  ['disabled', '已下架 撤回此版本'],
  ['withdrawn', '已撤回'],
])('a work that is %s offers what its author can do', async (state, offer) => {
  answerRequests({ 'GET /api/skin-studio/packages': { data: [work(state)] } })
  const tab = mount(Works)
  await until(() => tab.find('li').exists())
  await tab.get('li > *').trigger('click')
  expect(tab.get('li').text().replace(/\s+/g, '')).toBe(`晚霞v1.0.0${offer.replaceAll(' ', '')}`)
})

test('a new version of a public work leaves the public one as it is, and says so', async () => {
  answerRequests({
    'GET /api/skin-studio/packages': { data: [{ ...work('private'), version: '1.1.0' }, work('approved')] },
    'POST /api/skin-studio/packages': { data: work('private') },
  })
  const tab = mount(Works)
  await until(() => tab.find('li').exists())
  expect(tab.findAll('li').map((row) => row.text())).toEqual([
    expect.stringContaining('新版本未公开'),
    expect.stringContaining('已公开'),
  ])
  await works.upload(await validateSkinPackage(testPackage()))
  expect(studio.outcome).toBe('新版本已上传，公开的仍是 v1.0.0。确认版权后可提交公开审核。')
})

test('without the server, the skins on this device can still be worn', async () => {
  answerRequests({})
  const tab = mount(Works)
  await until(() => tab.find('[role=alert]').exists())
  expect(tab.get('[role=alert]').text()).toContain('本机已安装的皮肤仍可使用')
})
