import { shallowRef } from 'vue'
import { previewQuote } from '@/link/vault/portfolio'
import type { QuotePreview } from '@/protocol/vault'
import { useRequest } from '@/ui/use-request'

/** The latest value of a symbol, where the server knows one. */
export function useQuote() {
  const preview = shallowRef<QuotePreview>()
  const { ask, drop } = useRequest()

  function forgetQuote() {
    drop()
    preview.value = undefined
  }

  async function askForQuote(symbol: string) {
    forgetQuote()
    if (!symbol) return
    await ask(async (current) => {
      const quote = await current(previewQuote(symbol))
      if (quote?.success && quote.nav_value) preview.value = quote
    })
  }

  return { preview, askForQuote, forgetQuote }
}
