import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, emptyDevice, signInHere } from '@/link/test-household'
import { listBookRows } from '@/storage/views'
import { cancelDialog, confirmDialog, globalDialog } from '@/ui/dialogs/dialogs'
import { toast } from '@/ui/dialogs/toast'
import { refreshLoginState } from '../login-state'
import { quickRecordFromTemplate } from './quick-record'

const COFFEE = {
  id: 'coffee',
  name: '生椰拿铁',
  type: 'EXPENSE',
  amount: 18,
  category: '咖啡',
  account: '微信',
  tag: '下午',
}
const WAGES = {
  ...COFFEE,
  id: 'wages',
  name: '工资',
  type: 'INCOME',
  amount: 9000,
  tag: '',
  account: '工资卡',
  remark: '十二月',
}

const category = (id: string, type: string, name: string) => ({ id, type, name, icon_key: id, sort_order: 1 })

beforeEach(async () => {
  emptyDevice()
  answerRequests({
    'GET /api/categories': [
      category('food', 'EXPENSE', '餐饮'),
      category('coffee', 'EXPENSE', '咖啡'),
      category('bonus', 'INCOME', '奖金'),
    ],
    'GET /api/accounts': [
      { id: 'loan', name: '借给老王', type: 'LEND' },
      { id: 'wallet', name: '钱包' },
      { id: 'wechat', name: '微信' },
    ],
  })
  await signInHere()
  refreshLoginState()
  localStorage.setItem('cq_quick_templates', JSON.stringify([COFFEE, WAGES]))
})

afterEach(() => {
  cancelDialog()
  delete window.AndroidBridge
})

test.each([
  [
    'coffee',
    {
      amount: 18,
      category_id: 'coffee',
      account_id: 'wechat',
      tags: ['下午'],
      notes: '生椰拿铁 (小组件闪电入账)',
    },
  ],
  ['wages', { amount: 9000, category_id: 'bonus', account_id: 'wallet', notes: '十二月' }],
  ['deleted', { amount: 18, category_id: 'coffee' }],
])("the shell's widget books the template %s at once", async (id, record) => {
  window.AndroidBridge = {}
  await quickRecordFromTemplate(id)
  expect(listBookRows()).toMatchObject([record])
  expect(toast.message).toContain('极速入账')
})

test.each([
  ['a yes', confirmDialog, 1],
  ['a no', cancelDialog, 0],
])('a link in a browser books only after %s', async (_answer, answer, count) => {
  const done = quickRecordFromTemplate('coffee')
  await vi.waitFor(() => expect(globalDialog.message).toBe('按模板【生椰拿铁】记一笔支出 ¥18.00？'))
  expect(listBookRows()).toEqual([])
  answer()
  await done
  expect(listBookRows()).toHaveLength(count)
})
