/** What currencies are called, in lower case. The first name is the one that we use. */
const CURRENCY_NAMES: Readonly<Record<string, string>> = {
  CNY: '人民币 rmb cny',
  JPY: '日元 日圆 日币 円 yen jpy',
  USD: '美元 美金 美刀 刀 us$ usd',
  HKD: '港币 港元 港纸 hk$ hkd',
  EUR: '欧元 € eur',
  GBP: '英镑 £ gbp',
  KRW: '韩元 韩币 ₩ krw',
  TWD: '新台币 台币 nt$ twd',
  SGD: '新加坡元 新币 sgd',
  THB: '泰铢 泰币 ฿ thb',
  AUD: '澳元 澳币 aud',
  CAD: '加元 加币 cad',
  NZD: '纽元 纽币 nzd',
  MYR: '马币 林吉特 myr',
  VND: '越南盾 vnd',
  CHF: '瑞士法郎 瑞郎 chf',
  RUB: '卢布 rub',
  INR: '印度卢比 卢比 inr',
}

const CODES = new Map(
  Object.entries(CURRENCY_NAMES).flatMap(([code, names]) => names.split(' ').map((name) => [name, code])),
)

/** Signs that several currencies share. */
const SHARED: Record<string, string[]> = {
  '¥': ['CNY', 'JPY'],
  $: ['USD', 'HKD', 'TWD', 'SGD', 'AUD', 'CAD', 'NZD'],
}

export const currencyName = (code: string) => CURRENCY_NAMES[code]?.split(' ')[0] ?? code

/** Whether a name or a sign can mean the currency. */
export const meansCurrency = (name: string, currency: string) =>
  SHARED[name]?.includes(currency) ?? (CODES.get(name) ?? name.toUpperCase()) === currency

/** What may stand before an amount, and what behind it, as parts of a pattern. */
export const CURRENCY_SIGN = anyOf([...CODES.keys(), ...Object.keys(SHARED)].filter((name) => name !== '刀'))
export const CURRENCY_NAME = `(?:${anyOf([...CODES.keys()])}|[¥$](?! ?\\d))`

function anyOf(names: string[]): string {
  const patterns = names
    .sort((a, b) => b.length - a.length)
    .map((name) => (/^[a-z]+$/.test(name) ? `(?<![a-z])${name}(?![a-z])` : name.replace('$', '\\$')))
  return `(?:${patterns.join('|')})`
}
