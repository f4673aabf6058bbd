import { reactive } from 'vue'
import { deviceDate } from '@/ledger/calendar'
import { DAY_MS } from '@/ledger/dates'
import { fetchStatement } from '@/link/records/statement'
import { showAppAlert, showAppPrompt } from '@/ui/dialogs/dialogs'
import { saveFile } from '@/ui/save-file'
import { useDeed } from '@/ui/use-deed'

/** How many days back each of them begins. */
export const PERIODS = { 近1个月: 30, 近3个月: 90, 近半年: 180, 本年度: 365 }

export const DATES = {
  start: {
    label: '开始时间',
    title: '导出开始日期',
    question: '请输入导出账单范围的起始日期：',
    example: 'YYYY.MM.DD (例如 2026.01.01)',
  },
  end: {
    label: '结束时间',
    title: '导出结束日期',
    question: '请输入导出账单范围的截止日期：',
    example: 'YYYY.MM.DD (例如 2026.09.07)',
  },
}

/** `2026.05.01` */
const daysAgo = (days: number) => deviceDate(new Date(Date.now() - days * DAY_MS)).replaceAll('-', '.')

export const lastDays = (days: number) => ({ start: daysAgo(days), end: daysAgo(0) })

/** The days as the person sees and types them, and the statement about them. */
export function useExport() {
  const range = reactive(lastDays(PERIODS.近1个月))
  const { busy, attempt } = useDeed()

  async function askDate(side: keyof typeof DATES) {
    const { title, question, example } = DATES[side]
    const typed = await showAppPrompt(title, question, example, range[side], '📅', '确认设置')
    if (typed) range[side] = typed
  }

  async function exportStatementCsv() {
    const { start, end } = range
    const deed = async () => {
      const { csv, count } = await fetchStatement({
        start_date: start.replaceAll('.', '-'),
        end_date: end.replaceAll('.', '-'),
      })
      if (!csv) return void showAppAlert('选定时间范围内暂无账单数据，无需导出', '提示', 'ℹ️')
      const name = `禾禾记账_账单明细_${`${start}_${end}`.replaceAll('.', '')}.csv`
      // Spreadsheets take a file without the mark for one in an old encoding.
      const content = `\uFEFF${csv.replace(/^\uFEFF/, '')}`
      if (!(await saveFile(name, new Blob([content], { type: 'text/csv;charset=utf-8;' })))) return
      void showAppAlert(
        `已为您成功导出【${name}】（共 ${count} 笔记录）！\n这是供 Excel / WPS 查看和核对的报表，不是恢复备份。需要保留待同步操作时，请在同步中心导出本地备份。`,
        '导出成功',
        '📊',
      )
    }
    await attempt('导出失败', deed, '导出数据遇到网络异常，请重试')
  }

  return { range, busy, askDate, exportStatementCsv }
}
