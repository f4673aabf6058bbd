/*
 * Holds the chosen period, the day that stands for it and the applied custom range; tabs and shown
 * days are computed from these. Tabs, presets and the drawer all end in select, which sets the day
 * and scrolls its tab into view. The two typed days stay apart from the applied range until they
 * are confirmed.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { addDays, mondayOf } from '@/ledger/dates'
import { live } from '@/storage/live'
import {
  datePresets,
  listDateTabs,
  PERIODS,
  rangeOf,
  threeMonthsBefore,
  type ChartPeriod,
  type DatePresetId,
  type DateRange,
  type DateTab,
} from './chart-period'
import { readChartPeriod } from './chart-settings'
import { useTabStrip } from './use-tab-strip'

/**
 * Read both ways: from a preset to its period, and from the current period to the preset marked
 * when the drawer opens.
 */
const PRESET_OF = {
  day: 'TODAY',
  week: 'THIS_WEEK',
  month: 'THIS_MONTH',
  year: 'THIS_YEAR',
  custom: 'CUSTOM',
} as const

const USUAL_RANGE_DAYS = 30
const NO_RANGE: DateRange = { start: '', end: '' }

/** Which period the charts show, and all ways to another one. */
export function useChartPeriod() {
  const asked = new URLSearchParams(location.search)
  const strip = useTabStrip()
  const today = live(() => formatLocalDate())

  // The link wins over the stored setting and may also name 'day' or 'custom', which the setting
  // cannot.
  const period = ref(PERIODS.find((kind) => kind === asked.get('period')) ?? readChartPeriod())
  const selectedTargetDate = ref('')
  // A shallow ref notices only a new object, so replace the range as a whole; changing a field
  // would leave the tabs stale and could alter the shared NO_RANGE.
  const customRange = shallowRef(NO_RANGE)
  /** The range as it is being typed: it counts once it is applied. */
  const customStartDate = ref('')
  const customEndDate = ref('')
  const activeDatePreset = ref<DatePresetId | ''>('')
  const showDateFilterDrawer = ref(false)

  const dateTabs = computed(() => listDateTabs(period.value, today.value, customRange.value))
  const currentPeriodDateRange = computed(() =>
    rangeOf(period.value, selectedTargetDate.value || today.value, customRange.value),
  )

  // The date must equal a tab's own day, such as the first of a month; anything else opens the
  // newest tab.
  const askedTab = dateTabs.value.find(({ targetDate }) => targetDate === asked.get('date'))
  select(askedTab ?? dateTabs.value.at(-1), false)

  // From midnight on the tabs of the same weeks stand for other days.
  watch(today, () => {
    // Week tabs count back from today in steps of seven. With 2026-11-03 chosen, the next day's
    // tab is 11-04, so the tab is found again by their common Monday, 11-02.
    if (period.value !== 'week') return
    const monday = mondayOf(selectedTargetDate.value)
    select(
      dateTabs.value.find(({ targetDate }) => mondayOf(targetDate) === monday),
      false,
    )
  })

  function select(tab: DateTab | undefined, smooth = true) {
    if (!tab) return
    selectedTargetDate.value = tab.targetDate
    void strip.scrollTabIntoView(tab.id, smooth)
  }

  /** Goes to the current period of a kind, or to the one some tabs before it. */
  function show(kind: ChartPeriod, back = 0) {
    // Set the kind first: the tabs read on the next line are computed from it.
    period.value = kind
    select(dateTabs.value.at(-1 - back))
  }

  function switchPeriod(kind: ChartPeriod) {
    // Custom keeps its mark, which may be the three-month preset set just before.
    if (kind !== 'custom') activeDatePreset.value = ''
    show(kind)
  }

  function selectDateTab(tab: DateTab) {
    if (!strip.endsDrag()) select(tab)
  }

  function selectChartDatePreset(id: DatePresetId) {
    if (id === 'CUSTOM') {
      activeDatePreset.value = id
      // Only empty fields are filled, so typed days survive. On 2026-11-03 the start becomes
      // 10-04. The charts do not change until the range is applied.
      customStartDate.value ||= addDays(today.value, -USUAL_RANGE_DAYS)
      customEndDate.value ||= today.value
      return
    }
    showDateFilterDrawer.value = false
    if (id === 'LAST_3_MONTHS') {
      activeDatePreset.value = id
      showRange(threeMonthsBefore(today.value), today.value)
      return
    }
    activeDatePreset.value = ''
    if (id === 'YESTERDAY') show('day', 1)
    else show(PERIODS.find((kind) => PRESET_OF[kind] === id)!)
  }

  function showRange(start: string, end: string) {
    customStartDate.value = start
    customEndDate.value = end
    // Must come before show, because the custom tab takes its label and target day from this
    // range.
    customRange.value = { start, end }
    show('custom')
  }

  function applyCustomDateRange() {
    const [start, end] = [customStartDate.value, customEndDate.value]
    // One empty side is allowed and leaves the range open there; with both empty nothing happens
    // and the drawer keeps its state.
    if (!start && !end) return
    showDateFilterDrawer.value = false
    // ISO days sort as text, so a reversed pair is noticed by plain comparison and swapped.
    if (start && end && start > end) showRange(end, start)
    else showRange(start, end)
  }

  function clearCustomRange() {
    customStartDate.value = customEndDate.value = ''
    customRange.value = NO_RANGE
    switchPeriod('month')
  }

  function toggleDateFilterDrawer() {
    showDateFilterDrawer.value = !showDateFilterDrawer.value
    // Fills in a mark only where none is set, so a marked three-month range is not turned into a
    // plain custom one.
    if (showDateFilterDrawer.value) activeDatePreset.value ||= PRESET_OF[period.value]
  }

  return {
    state: {
      period,
      selectedTargetDate,
      customStartDate,
      customEndDate,
      activeDatePreset,
      showDateFilterDrawer,
      dateTabs,
      datePresets,
      currentPeriodDateRange,
    },
    actions: {
      ...strip.actions,
      switchPeriod,
      selectDateTab,
      selectChartDatePreset,
      applyCustomDateRange,
      resetCustomDate: clearCustomRange,
      clearCustomRange,
      toggleDateFilterDrawer,
    },
  }
}
