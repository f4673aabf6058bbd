/*
 * Holds the form of a cash flow scenario, reckons it on request and saves the outcome as a JSON
 * file. Editing the form leaves the last result alone until run is called again. A run ends with
 * either a result or an error sentence, and save writes the result, not the form, so the file
 * matches what was reckoned.
 */
import { reactive, ref, shallowRef } from 'vue'
import { deviceDate } from '@/ledger/calendar'
import { monthOf } from '@/ledger/dates'
import { sentenceOf } from '@/base/failure'
import { saveFile } from '@/ui/save-file'
import { parseGrowthPercent, projectCashFlow, type CashFlowEvent, type CashFlowProjection } from './cash-flow'

/** A scenario that is being filled in, and what came of it when it was last reckoned. */
export function useCashFlow() {
  const form = reactive({
    startMonth: monthOf(deviceDate()),
    months: 60,
    initialBalance: '0.00',
    monthlyIncome: '0.00',
    monthlyExpense: '0.00',
    incomeGrowth: '0',
    expenseGrowth: '0',
    reserve: '0.00',
    events: [] as CashFlowEvent[],
  })
  const result = shallowRef<CashFlowProjection>()
  const error = ref('')

  function addEvent() {
    // The month is copied, so an event keeps it when the start month changes later.
    form.events.push({ month: form.startMonth, amount: '0.00', type: 'EXPENSE', label: '' })
  }

  function run() {
    error.value = ''
    try {
      const { startMonth, months, initialBalance, monthlyIncome, monthlyExpense, reserve } = form
      // The events are copied into plain objects because those in the form are reactive proxies,
      // which structuredClone refuses. Growth is parsed inside the try as well, so a bad
      // percentage ends as an error sentence.
      result.value = projectCashFlow({
        startMonth,
        months,
        initialBalance,
        monthlyIncome,
        monthlyExpense,
        yearlyIncomeGrowthBp: parseGrowthPercent(form.incomeGrowth),
        yearlyExpenseGrowthBp: parseGrowthPercent(form.expenseGrowth),
        reserve,
        events: form.events.map(({ month, amount, type, label }) => ({ month, amount, type, label })),
      })
    } catch (failure) {
      // An older result would no longer belong to the form, and save would still write it.
      result.value = undefined
      error.value = sentenceOf(failure, '请检查参数')
    }
  }

  function save() {
    if (!result.value) return
    const text = JSON.stringify(result.value, null, 2)
    const name = `现金流情景_${result.value.scenario.startMonth}.json`
    saveFile(name, new Blob([text], { type: 'application/json' }))
  }

  return { form, result, error, addEvent, run, save }
}
