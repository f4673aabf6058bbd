import { daysInMonth, twoDigits } from './calendar'

// A day is a text `YYYY-MM-DD` and a month a text `YYYY-MM`. Both sort by time, and counting with them needs no clock.

export const DAY_MS = 24 * 60 * 60_000

export const isDate = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text)

export const monthOf = (date: string) => date.slice(0, 7)

/** The numbers of a month or a day; months count from 1. */
export function readMonth(date: string): { year: number; month: number } {
  return { year: Number(date.slice(0, 4)), month: Number(date.slice(5, 7)) }
}

export const monthText = (year: number, month: number) => `${year}-${twoDigits(month)}`

/** The month so many months later; earlier when negative. */
export function monthAfter(month: string, months: number): string {
  const { year, month: number } = readMonth(month)
  const count = 12 * year + number - 1 + months
  return monthText(Math.floor(count / 12), (count % 12) + 1)
}

/** A day of a month, or its last one when the month is shorter. */
export function dayIn(month: string, day: number): string {
  const { year, month: number } = readMonth(month)
  return `${month}-${twoDigits(Math.min(day, daysInMonth(year, number)))}`
}

export const addDays = (date: string, days: number) =>
  new Date(Date.parse(date) + days * DAY_MS).toISOString().slice(0, 10)

export const daysBetween = (first: string, last: string) => (Date.parse(last) - Date.parse(first)) / DAY_MS

/** The Monday on or before a day. */
export const mondayOf = (date: string) => addDays(date, -((weekdayOf(date) + 6) % 7))

/** The week that the calendar counts, by ISO 8601: it belongs to the year that its Thursday lies in. */
export function isoWeek(date: string): { year: number; week: number } {
  const thursday = addDays(mondayOf(date), 3)
  const { year } = readMonth(thursday)
  return { year, week: Math.floor(daysBetween(`${year}-01-01`, thursday) / 7) + 1 }
}

/** 0 is a Sunday. */
export const weekdayOf = (date: string) => new Date(date).getUTCDay()
