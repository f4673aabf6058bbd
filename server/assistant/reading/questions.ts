import { currencyExponent } from '@/ledger/money'
import type { Paid } from './amounts/find-paid'
import type { Purpose } from './purpose'

/** What is no expense and no income, and where it is done. */
export const WHERE_ELSE: Partial<Record<Purpose, string>> = {
  LOAN: '借出、借入和归还都不算收入或支出。请在「资产」页添加「债权借出」或「信用卡/负债」账户，再用「转账」记到那里。',
  TRANSFER: '这是账户之间的转账，不算收入或支出。请在「资产」页点「转账」来记。',
  SENT: '转账是为了什么？连用途一起说，例如「给房东转账 2500 房租」，我就能记成支出；自己账户之间的转账请在「资产」页记。',
  INVESTMENT: '买入、赎回理财产品不算收入或支出。请在「资产」页的投资资产里记录持仓。',
}

export function askAbout({ doubt, about }: Pick<Paid, 'doubt' | 'about'>): string {
  switch (doubt) {
    case 'VAGUE':
      return `「${about}」具体是多少？说出准确的金额，我就能记下来。`
    case 'CHANGE_GIVEN':
      return '扣掉找回的钱，实际花了多少？'
    case 'UNIT_PRICE':
      return '听到的是单价，一共花了多少？'
    case 'REDUCED':
      return '优惠以后，实际花了多少？'
    case 'IN_ONE_ROW':
      return '哪一笔是多少钱？请一笔一笔地说，例如「打车 15，买菜 30」。'
    default:
      return '各笔加起来和总数对不上，请核对金额后再说一次。'
  }
}

/** A doubt about a draft. */
export const WHICH_DAY = '没有听出是哪一天，请核对日期'

export const ASKED = '这像是一个问题，请在 AI 助理里问我。要记账，请说清用途和金额。'

export const NOT_SPENT = '听起来这笔钱还没有花，花了再告诉我。每月固定的账，可以用「定时记账」自动记。'

/** One of several can't be booked, and none of them is lost without a word. */
export const askAgain = (told: string, reason: string) => `「${told}」这一笔：${reason}其余几笔请再说一次。`

export const askForAmount = (currency: string) =>
  `没有听到金额，这一笔是多少钱？可以这样说：「昨天打车 ${currencyExponent(currency) ? '23.5' : '980'}」`

/** Whether one of these asks what money was sent for. */
export const asksWhatFor = (question: string) => question === WHERE_ELSE.SENT

/** Whether one of these asks for the amount alone. */
export const asksHowMuch = (question: string) => /(?:多少钱|具体是多少|花了多少)？/.test(question)
