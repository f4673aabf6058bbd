/*
 * Supplies exchange rates in up to three steps: the offline table at once, then the copy kept on
 * the device, then the server's answer. Loading begins with the call itself, and the returned
 * function repeats it.
 */
import { ref } from 'vue'
import { OFFLINE_RATES, OFFLINE_RATES_MONTH, readRates } from '@/ledger/exchange-rates'
import { readCopy, writeCopy } from '@/link/copies/local-copies'
import { ask } from '@/link/requests/ask'

const CACHE = 'cq_exchange_rates'
const BENCHMARK = `当前为离线基准参考汇率 (更新于${OFFLINE_RATES_MONTH})`
/** Anybody may ask, so the request says nothing of who does. */
const way = { openly: true, patience: 2_500 }

/** The newest exchange rates that can be had: there are always some. */
export function useRates() {
  const rates = ref<Readonly<Record<string, number>>>(OFFLINE_RATES)
  const isOffline = ref(false)
  const loading = ref(false)
  const source = ref(BENCHMARK)

  async function loadExchangeRates() {
    loading.value = true
    const cached = readCopy<{ rates?: unknown; time?: string }>(CACHE)
    const known = readRates(cached?.rates)
    if (known) {
      // Laid over the offline table, so a currency that the copy lacks still has a rate.
      rates.value = { ...OFFLINE_RATES, ...known }
      source.value = cached!.time || '本地缓存'
    }
    // A failed request becomes undefined and so takes the same branch as an answer without usable
    // rates.
    const reply = await ask('GET /api/v1/tools/exchange-rates', {}, '', way).catch(() => undefined)
    const received = readRates(reply?.success && reply.rates)
    if (reply && received) {
      isOffline.value = reply.source === 'offline_benchmark'
      rates.value = { ...OFFLINE_RATES, ...received }
      source.value = reply.updated_at || (isOffline.value ? BENCHMARK : '今日 在线实时')
      // The label is kept with the rates, so the next start can say how old they are.
      writeCopy(CACHE, { rates: rates.value, time: source.value })
    } else {
      isOffline.value = true
      source.value = BENCHMARK
    }
    loading.value = false
  }

  void loadExchangeRates()
  return { rates, isOffline, loading, source, loadExchangeRates }
}
