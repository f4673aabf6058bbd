/*
 * Mounts the tag settings for a book that knows a single expense category, and checks which
 * categories are listed and which tags can be removed. Unlike the category tests, the page is
 * opened in the setup, after the categories are loaded.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { refreshEntryMetadata } from '@/link/metadata/entry-metadata'
import { answerRequests, emptyDevice, signInHere, until } from '@/link/test-household'
import { cancelDialog, globalDialog } from '@/ui/dialogs/dialogs'
import TagSettingsModal from './TagSettingsModal.vue'

/**
 * With no income category beside it, the income side falls back to the standard five.
 */
const PET = { id: 'pet', name: '仓鼠', type: 'EXPENSE', icon_key: 'pet', sort_order: 1 }

let page: ReturnType<typeof open>
const open = () => mount(TagSettingsModal, { attachTo: document.body })
const names = () => page.findAll('li h2').map((heading) => heading.text().split(' ')[0])
/**
 * Found by their title, so only tags that can be removed are counted.
 */
const ownTags = () => page.findAll('[title=删除此标签]').map((chip) => chip.text())

beforeEach(async () => {
  emptyDevice()
  answerRequests({
    'GET /api/categories': [PET],
    'GET /api/categories/tags/all': {},
    'POST /api/categories/tags/add': {},
  })
  await signInHere()
  await refreshEntryMetadata('categories')
  page = open()
})
afterEach(() => {
  cancelDialog()
  page.unmount()
})

test('the side that has no categories yet shows the standard ones', async () => {
  expect(names()).toEqual(['仓鼠'])
  const income = page.findAll('button').find((button) => button.text() === '收入')!
  await income.trigger('click')
  expect(names()).toEqual(['工资', '兼职', '理财', '礼金', '其他'])
})

test('a new tag comes without its signs, and only what the person added can be removed', async () => {
  expect(ownTags()).toEqual([])
  await page.find('[title=添加新标签]').trigger('click')
  // `##` has nothing left without its signs and must add no tag, so only `#木屑` appears.
  for (const typed of ['##', '##木屑']) {
    await page.find('input').setValue(typed)
    await page.find('form').trigger('submit')
  }
  await until(() => ownTags().length > 0)
  expect(ownTags()).toEqual(['#木屑'])

  // Spoils the stored waiting tags after the adding, so that the removal fails and its reason
  // reaches the dialog.
  localStorage.setItem('cq_pending_category_tags:u:user-1:b:book-1', 'broken')
  await page.find('[title=删除此标签]').trigger('click')
  await until(() => globalDialog.visible)
  expect(globalDialog).toMatchObject({ title: '标签提示', message: expect.stringContaining('记录损坏') })
})
