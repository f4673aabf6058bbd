import { ref } from 'vue'
import { open } from './navigation'

/** What the report's layer is about: a month (`YYYY-MM`) or a year (`YYYY`). */
export const reportPeriod = ref('')
export const reportMode = ref<'MONTH' | 'YEAR'>('MONTH')

export function openReport(period: string, mode: 'MONTH' | 'YEAR') {
  reportPeriod.value = period
  reportMode.value = mode
  open.billReport = true
}
