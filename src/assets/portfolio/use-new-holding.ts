import { computed, reactive, ref, shallowRef } from 'vue'
import { formatLocalDate } from '@/ledger/calendar'
import { createHolding } from '@/link/vault/portfolio'
import type { AssetClass, HoldingFields } from '@/protocol/vault'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { useDeed } from '@/ui/use-deed'
import { quickAssetClasses, type QuickClass } from './asset-classes'
import { findInstruments, titleOf, type BankFilter } from './find-instruments'
import type { Instrument } from './instruments'
import { dailyYieldOf, isAboveZero, sendTyped } from './typed-figures'

/** A holding that is being entered. */
export function useNewHolding() {
  const form = reactive({
    asset_class: 'FUND' as AssetClass,
    symbol: '',
    name: '',
    holding_units: '',
    cost_price: '',
    total_cost: '',
    issuer: '',
    seven_day_apy: '',
    daily_yield_10k: '',
    first_purchase_date: formatLocalDate(),
  })
  const query = ref('')
  const bank = ref<BankFilter>('全部')
  const showsPool = ref(false)
  /** A product whose latest value is worth asking for, unlike what is still being typed. */
  const quotedSymbol = ref('')
  /** What the catalogue knows of the product that was picked. */
  const picked = shallowRef<Instrument>()
  /** The name and the figures came with the symbol. */
  let isFilledIn = false

  const { busy, attempt } = useDeed()

  const isWealth = computed(() => form.asset_class === 'WEALTH')
  const candidates = computed(() => findInstruments(form.asset_class, bank.value, query.value))

  chooseClass(quickAssetClasses[1]!)

  function chooseClass({ asset_class, symbol, name }: QuickClass) {
    const isNowWealth = asset_class === 'WEALTH'
    Object.assign(form, {
      asset_class,
      symbol,
      name,
      holding_units: '',
      cost_price: isNowWealth ? '1' : '',
      total_cost: '',
      issuer: '',
      seven_day_apy: '',
      daily_yield_10k: '',
    })
    picked.value = undefined
    isFilledIn = !isNowWealth
    query.value = isNowWealth ? '' : titleOf({ symbol, name })
    if (isNowWealth) showsPool.value = true
    quotedSymbol.value = symbol
  }

  function search(text: string) {
    query.value = text
    form.symbol = text.trim()
    if (isFilledIn) forgetProduct()
    quotedSymbol.value = ''
    showsPool.value = true
  }

  function pick(instrument: Instrument) {
    const { asset_class, symbol, name, issuer = '' } = instrument
    if (isFilledIn && symbol !== form.symbol) forgetProduct()
    Object.assign(form, { asset_class, symbol, name, issuer })
    picked.value = instrument
    isFilledIn = true
    query.value = titleOf(instrument)
    showsPool.value = false
    quotedSymbol.value = symbol
  }

  /** Another symbol is another product. */
  function forgetProduct() {
    Object.assign(form, { name: '', issuer: '', seven_day_apy: '', daily_yield_10k: '' })
    if (!isWealth.value) form.cost_price = ''
    picked.value = undefined
    isFilledIn = false
  }

  function typeYield(text: string) {
    form.seven_day_apy = text
    form.daily_yield_10k = dailyYieldOf(text) || form.daily_yield_10k
  }

  /** Tells whether it was booked. */
  async function save(): Promise<boolean> {
    const { symbol, name, holding_units, cost_price } = form
    if (!symbol || !name.trim() || !isAboveZero(holding_units) || !isAboveZero(cost_price)) {
      void showAppAlert('请完整填写标的代码、名称、有效份额与单价', '参数不完整', '⚠️')
      return false
    }
    return attempt('录入失败', () => createHolding(describe()), '录入标的失败')
  }

  function describe(): HoldingFields {
    const { symbol, name, asset_class, issuer, first_purchase_date } = form
    const common = {
      symbol,
      name: name.trim(),
      asset_class,
      holding_units: sendTyped(form.holding_units),
      cost_price: sendTyped(form.cost_price),
    }
    if (!isWealth.value) return common
    const { risk_level, invest_type, redeem_type } = picked.value ?? {}
    return {
      ...common,
      total_cost: sendTyped(form.total_cost),
      seven_day_apy: sendTyped(form.seven_day_apy),
      daily_yield_10k: sendTyped(form.daily_yield_10k),
      issuer: issuer.trim(),
      first_purchase_date,
      risk_level,
      invest_type,
      redeem_type,
    }
  }

  return {
    form,
    query,
    bank,
    showsPool,
    picked,
    quotedSymbol,
    busy,
    isWealth,
    candidates,
    chooseClass,
    search,
    pick,
    typeYield,
    save,
  }
}
