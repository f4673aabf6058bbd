/** The title of the badge, its colour, and the words that speak of the bank. Latin ones are in lower case. */
export const BANK_BADGES = {
  cib: ['兴业银行', '#004098', ['兴业', '兴银', 'cib', 'y05a9']],
  cmb: ['招商银行', '#E60012', ['招商', '招银', '朝朝宝', '日日宝', 'cmb']],
  icbc: ['工商银行', '#C7000B', ['工商', '工银', 'icbc']],
  ccb: ['建设银行', '#003B8E', ['建设', '建信', '龙宝', '嘉鑫宝', 'ccb']],
  boc: ['中国银行', '#B60005', ['中国银行', '中银', '日积月累', 'boc']],
  bocom: ['交通银行', '#002D72', ['交通', '交银', '天添益', 'bocom']],
  pab: ['平安银行', '#EA5504', ['平安', '天天成长', 'pab']],
  citic: ['中信银行', '#D80C18', ['中信', '信银', '天天宝', 'citic']],
  cmbc: ['民生银行', '#007B3E', ['民生', '天天增利', 'cmbc']],
  spdb: ['浦发银行', '#103667', ['浦发', '浦银', 'spdb']],
  webank: ['微众银行', '#0055FF', ['微众', '活期+', 'webank']],
  mybank: ['网商银行', '#FF6A00', ['网商', '余利宝', 'mybank']],
} as const

export type BankKey = keyof typeof BANK_BADGES

/** The first bank that any of the texts speaks of. */
export function recognizeBank(...texts: (string | undefined)[]): BankKey | undefined {
  const text = texts
    .map((part) => part ?? '')
    .join(' ')
    .toLowerCase()
    // These begin like the codes of two other banks.
    .replaceAll('bocom', '交通')
    .replaceAll('cmbc', '民生')
  const keys = Object.keys(BANK_BADGES) as BankKey[]
  return keys.find((key) => BANK_BADGES[key][2].some((word) => text.includes(word)))
}
