/*
 * Reads the opening type and period from localStorage; a missing or unknown value falls back to
 * expenses and month.
 */
import type { ChartPeriod } from './chart-period'

/** With which figures the chart tab opens on this device, whoever uses it. */
export const CHART_TYPE_KEY = 'cq_setting_chart_type'
export const CHART_PERIOD_KEY = 'cq_setting_chart_period'

const TYPES = ['EXPENSE', 'INCOME'] as const
/**
 * Narrower than the periods a chart can cover: a stored 'day' or 'custom' matches nothing here and
 * opens the month.
 */
const PERIODS = ['week', 'month', 'year'] as const satisfies ChartPeriod[]

export type ChartType = (typeof TYPES)[number]

export const readChartType = (): ChartType => readOneOf(TYPES, CHART_TYPE_KEY) ?? 'EXPENSE'
export const readChartPeriod = (): ChartPeriod => readOneOf(PERIODS, CHART_PERIOD_KEY) ?? 'month'

const readOneOf = <Choice extends string>(choices: readonly Choice[], key: string) =>
  choices.find((choice) => choice === localStorage.getItem(key))
