import { expect, test } from 'vitest'
import { recognizeBank } from './bank-badges'

test.each([
  [[], undefined],
  [['兴银理财有限责任公司'], 'cib'],
  [[undefined, undefined, undefined, 'Y05A9TTL964N'], 'cib'],
  [['招商', '兴业'], 'cib'],
  [['CMB_ZZB01'], 'cmb'],
  [['CMBC_TTZL01'], 'cmbc'],
  [['BOC_AMHQR01'], 'boc'],
  [['BOCOM_TTY88'], 'bocom'],
  [['中国民生银行'], 'cmbc'],
  [['天天添益'], 'bocom'],
  [['工银理财有限责任公司', '天天添益'], 'icbc'],
  [['微众银行·活期+'], 'webank'],
  [['网商银行·余利宝'], 'mybank'],
])('%o speaks of %s', (texts, bank) => {
  expect(recognizeBank(...texts)).toBe(bank)
})
