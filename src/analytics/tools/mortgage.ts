/**
 * Works out what a mortgage costs, as a summary and as a schedule of its first twelve months. Both
 * split the form into parts, one for each loan with its own monthly rate, reckon each part alone
 * and add up the outcomes. The summary uses closed formulas, while the schedule carries each
 * part's balance from month to month. Reckoning is in yuan and unrounded; the summary turns its
 * totals back into units of 10,000.
 */
export type LoanKind = 'COMMERCIAL' | 'FUND' | 'COMBINED'
export type RepaymentMethod = 'EQUAL_INSTALLMENT' | 'EQUAL_PRINCIPAL'

/** As it is filled in: amounts in 10,000 yuan, yearly rates in percent. An empty field is 0. */
export interface MortgageForm {
  kind: LoanKind
  method: RepaymentMethod
  commercialAmount: number | ''
  commercialRate: number | ''
  fundAmount: number | ''
  fundRate: number | ''
  years: number
}

/** The payment and what it falls by each month in yuan, the totals in 10,000 yuan. */
export interface MortgageSummary {
  monthlyPayment: number
  monthlyDecrease: number
  principal: number
  interest: number
  repayment: number
}

/** In yuan. */
export interface MortgageScheduleRow {
  month: number
  payment: number
  principal: number
  interest: number
  remaining: number
}

const UNIT = 10_000
const ROWS_SHOWN = 12

/** A part of the loan, with its rate for a month. */
interface Part {
  principal: number
  rate: number
}

function partsOf({ kind, commercialAmount, commercialRate, fundAmount, fundRate }: MortgageForm): Part[] {
  // Number turns an empty field into 0. Dividing by 1200 takes percent to a fraction and a year to
  // a month: 3.15 becomes 0.002625.
  const commercial = { principal: Number(commercialAmount) * UNIT, rate: Number(commercialRate) / 1200 }
  const fund = { principal: Number(fundAmount) * UNIT, rate: Number(fundRate) / 1200 }
  const parts = { COMMERCIAL: [commercial], FUND: [fund], COMBINED: [commercial, fund] }[kind]
  // With nothing borrowed no part is left, and every sum over the parts is 0.
  return parts.filter(({ principal }) => principal > 0)
}

/** What is paid each month when all payments are equal. */
function monthlyInstalment({ principal, rate }: Part, months: number): number {
  // Without interest the growth would be 1, and the formula below would divide 0 by 0.
  if (rate <= 0) return principal / months
  const growth = (1 + rate) ** months
  return (principal * rate * growth) / (growth - 1)
}

export function summarizeMortgage(form: MortgageForm): MortgageSummary {
  const months = form.years * 12
  const parts = partsOf(form)
  const sum = (value: (part: Part) => number) => parts.reduce((total, part) => total + value(part), 0)
  const owed = sum(({ principal }) => principal)
  const totals = (monthlyPayment: number, monthlyDecrease: number, interest: number) => ({
    monthlyPayment,
    monthlyDecrease,
    principal: owed / UNIT,
    interest: interest / UNIT,
    repayment: (owed + interest) / UNIT,
  })

  if (form.method === 'EQUAL_INSTALLMENT') {
    const payment = sum((part) => monthlyInstalment(part, months))
    return totals(payment, 0, payment * months - owed)
  }
  // The first month bears interest on the whole principal: 2,777.78 + 2,625.00 = 5,402.78.
  const first = sum(({ principal, rate }) => principal / months + principal * rate)
  // Each month repays the same principal, so the next one saves a month's interest on it: 2,777.78
  // × 0.002625 = 7.29.
  const decrease = sum(({ principal, rate }) => (principal / months) * rate)
  // Interest falls in even steps to the last month, so it sums to the first month's times (months
  // + 1) / 2: 2,625 × 361 / 2 = 473,812.50.
  return totals(
    first,
    decrease,
    sum(({ principal, rate }) => ((months + 1) * principal * rate) / 2),
  )
}

/** The first year, month by month. */
export function scheduleMortgage(form: MortgageForm): MortgageScheduleRow[] {
  const months = form.years * 12
  // Each part needs its own balance, since loans with different rates are paid off at different
  // speeds.
  const parts = partsOf(form).map((part) => ({
    ...part,
    balance: part.principal,
    payment: monthlyInstalment(part, months),
  }))
  return Array.from({ length: ROWS_SHOWN }, (_, index) => {
    const row = { month: index + 1, payment: 0, principal: 0, interest: 0, remaining: 0 }
    for (const part of parts) {
      // Interest is due on the balance before this month's repayment, so it must be taken before
      // the balance falls.
      const interest = part.balance * part.rate
      const repaid = form.method === 'EQUAL_INSTALLMENT' ? part.payment - interest : part.principal / months
      part.balance -= repaid
      row.payment += repaid + interest
      row.principal += repaid
      row.interest += interest
      row.remaining += part.balance
    }
    // A loan of one year ends in the twelfth row, where rounding can leave the balance slightly
    // below zero.
    return { ...row, remaining: Math.max(0, row.remaining) }
  })
}
