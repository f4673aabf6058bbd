/*
 * Holds the shown month with its check-ins and leads a missed day through the checks, the
 * confirmation and the purchase. The balance belongs to the caller and is only read here. Changes
 * travel as the window event 'points:changed', which reloads this calendar and reaches whoever
 * else listens.
 */
import { computed, h, onScopeDispose, ref, type Ref } from 'vue'
import { MAKEUP_POINTS } from '@/ledger/check-ins'
import { monthAfter, monthOf } from '@/ledger/dates'
import { fetchPointsCalendar, retroactivePunch, type KnownPoints } from '@/link/points/points'
import { announce, listen } from '@/platform/events'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { showToast } from '@/ui/dialogs/toast'
import { playFeedback } from '@/ui/feedback'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { calendarWeeks, daysAround } from './calendar-weeks'
import PunchDays from './PunchDays.vue'

/** The check-ins of a month, and how a missed one is made up. */
export function usePunchCalendar(today: Ref<string>, center: Ref<KnownPoints>) {
  const month = ref(monthOf(today.value))
  const { answer: calendar, failure, again: load } = useAnswer(() => fetchPointsCalendar(month.value))
  // The function that listen returns ends the listening with the scope; otherwise the window would
  // keep calling load after the component is gone.
  onScopeDispose(listen('points:changed', load))
  const { isBusyWith, attempt } = useDeed()

  const weeks = computed(() => calendarWeeks(month.value, today.value, calendar.value?.punched_dates))

  async function makeUp(date: string) {
    if (isBusyWith(date)) return
    const { makeup_card_count: cards, points } = center.value
    const missed = `您在 ${date} 遗漏了打卡。`
    // Undefined means not yet read, which differs from 0: nothing may be offered or refused on it,
    // so the values are asked for anew.
    if (cards === undefined || points === undefined) {
      readAll()
      return showAppAlert(`${missed}\n还没有读到您的积分和补签卡，请稍后再试。`, '补签提示', '🎫')
    }
    // Points matter only without a card; one card is enough at any balance.
    if (!cards && points < MAKEUP_POINTS) {
      const lack = `当前暂无【补打卡道具卡】，且积分不足（补签需 ${MAKEUP_POINTS} 积分，当前: ${points} 分）。`
      return showAppAlert(`${missed}\n${lack}可以通过每日记账赚取积分后再来补签！`, '补签提示', '🎫')
    }
    const price = cards
      ? `确定使用 1 张【补打卡道具卡】进行补签吗？（当前拥有: ${cards} 张）`
      : `当前暂无补签卡，是否消耗 ${MAKEUP_POINTS} 积分直接补签？（当前可用: ${points} 分）`
    const days = daysAround(date, weeks.value)
    const isSure = await showAppConfirm(
      [missed, price, '补签后将自动重新连接连续打卡天数！'].join('\n'),
      '补签确认',
      () => h(PunchDays, { days, marked: date, class: 'mx-auto w-[230px]' }),
      cards ? '使用补签卡补签' : `消耗${MAKEUP_POINTS}积分补签`,
    )
    if (!isSure) return
    // Uses the card count read before the dialog, so that the payment is the one the user agreed
    // to, even if the balance was reloaded meanwhile.
    await attempt('提示', () => buy(date, cards > 0), '补打卡失败，请重试', date)
    // Also after a failure: the answer may have been lost on its way.
    readAll()
  }

  return {
    month,
    calendar,
    failure,
    readAll,
    weeks,
    isLatest: computed(() => month.value >= monthOf(today.value)),
    step: (months: number) => (month.value = monthAfter(month.value, months)),
    makeUp,
  }
}

/** The balance, too, and whatever else the check-ins bring. */
const readAll = () => announce('points:changed')

/**
 * If the request fails, the error passes to the caller before any sound or toast claims success.
 */
async function buy(date: string, withCard: boolean) {
  const { message } = await retroactivePunch(date, withCard)
  playFeedback('success')
  showToast(message)
}
