/** What payment apps and banks call money that only moves between accounts of one person. */
const OWN_MONEY = new RegExp(
  [
    '(?:提现|取款|取现)(?!手续费|服务费|费)',
    '(?:现金|ATM)存[入款]|零钱充值',
    '(?:信用卡|花呗|白条|借呗|账单|自动|主动|约定|快捷)还款|^还款',
    '(?:余额宝|零钱通|理财通?|基金)\\S{0,4}(?:转入|转出|申购|购买|买入|认购|赎回)',
    '转[入出]\\S{0,2}(?:余额宝|零钱|理财|银行卡)',
    '(?:申购|购买|买入|认购|赎回)\\S{0,2}(?:理财|基金)',
  ].join('|'),
)

/** Whether a line in a list of payments is neither an expense nor an income, whatever sign its amount has. */
export const isOwnMoney = (words: string) => OWN_MONEY.test(words)
