import { expect, test } from 'vitest'
import type { InvoiceFields, InvoiceTitle } from '@/protocol/invoices'
import { startHousehold } from '../testing/household'

const household = await startHousehold()

const title = (fields: Partial<InvoiceFields> = {}): InvoiceFields => ({
  title_type: 'COMPANY',
  name: '禾禾科技有限公司',
  tax_no: '91110000MA01ABCDE1',
  address_phone: '',
  bank_account: '',
  is_default: 0,
  ...fields,
})

test('of all titles of a person one is the default at most, and nobody else has them', async () => {
  const person = await household.register()
  const list = async (): Promise<InvoiceTitle[]> => (await person.get('/api/invoices')).body
  const shown = async () => (await list()).map(({ name, is_default }) => `${name}${is_default ? '*' : ''}`)
  for (const name of ['甲', '乙', '丙']) {
    const sent = title({ name, is_default: name === '丙' ? 0 : 1 })
    await person.post('/api/invoices', sent)
    // The answer was lost, and they press again.
    await person.post('/api/invoices', sent)
  }
  expect(await shown()).toEqual(['乙*', '甲', '丙'])
  const [second, first, third] = await list()
  expect(second).toEqual({ ...title({ name: '乙', is_default: 1 }), id: second!.id })

  await person.post(`/api/invoices/${third!.id}/set-default`)
  expect(await shown()).toEqual(['丙*', '甲', '乙'])
  await person.put(`/api/invoices/${third!.id}`, title({ name: '丁' }))
  expect(await shown()).toEqual(['甲', '乙', '丁'])

  const stranger = await household.register()
  const path = `/api/invoices/${first!.id}`
  expect((await stranger.put(path, title({ name: '戊' }))).status).toBe(404)
  expect((await stranger.post(`${path}/set-default`)).status).toBe(404)
  await stranger.delete(path)
  expect((await stranger.get('/api/invoices')).body).toEqual([])
  expect(await shown()).toEqual(['甲', '乙', '丁'])

  await person.delete(path)
  expect(await shown()).toEqual(['乙', '丁'])
  expect(await person.post('/api/invoices', title({ name: '  ' }))).toMatchObject({
    status: 422,
    body: { detail: expect.stringContaining('请输入发票抬头名称') },
  })
})
