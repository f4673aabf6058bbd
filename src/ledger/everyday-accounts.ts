import type { AccountRow } from './types'

const DEBT_KINDS = ['RECEIVABLE', 'PAYABLE', 'BORROW', 'LEND']
const DEBT_NAMES = /借款|债权|欠款|应收|应付|借出|借入|待收回|日常零用/

/** The accounts that everyday money goes through. */
export const everydayAccounts = (accounts: AccountRow[]) => accounts.filter((account) => !isDebt(account))

const isDebt = ({ name, sub_title = '', type = '', group_type = '' }: AccountRow) =>
  [type, group_type].some((kind) => DEBT_KINDS.includes(kind.toUpperCase())) ||
  DEBT_NAMES.test(`${name} ${sub_title}`)
