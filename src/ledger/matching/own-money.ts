/** What payment apps and banks call money that only moves between accounts of one person. */
const OWN_MONEY = new RegExp(
  [
    '(?:提现|取款|取现)(?!手续费|服务费|费)',
    '(?:现金|ATM)存[入款]|零钱充值|支付宝\\S?余额充值',
    '(?:余额宝|朝朝宝|零钱通|理财通?|基金)\\S{0,4}(?:转入|转出|申购|购买|买入|认购|定投|赎回)',
    '银证转账|银行转证券|证券转银行|(?:定期存款|大额存单)(?!\\S*息)',
    // What is paid out with the interest is mostly the money that was put in.
    '(?:理财|定期|存款)(?:产品|本[金息]|存款)?(?:到期|兑付)(?:\\S*本[金息]|(?!\\S*[息益]))',
    '活期?转定(?!金)|定期?转活期|定活互转|(?<![非日])(?:本人|同名)\\S{0,2}转账(?!\\S*费)',
    '转[入出]\\S{0,2}(?:余额宝|零钱|理财|银行卡)',
    '(?:申购|购买|买入|认购|赎回)\\S{0,2}(?:理财|基金)',
  ].join('|'),
)

/** What a card has paid was spent when it paid. A loan is paid for only now. */
const REPAYMENT = /还款(?!手续费|服务费|费|利息)/
const LOAN = /贷(?!记)|按揭|月供|借款/

/** Whether a line in a list of payments is neither an expense nor an income, whatever sign its amount has. */
export const isOwnMoney = (words: string) =>
  OWN_MONEY.test(words) || (REPAYMENT.test(words) && !LOAN.test(words))
