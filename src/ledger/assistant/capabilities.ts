/** What a model can be chosen for. Each has a route of its own to one, or leaves it to the default. */
export const ROUTED_CAPABILITIES = [
  'transaction_text_parse',
  'receipt_vision',
  'bill_screenshot_vision',
  'insight_narration',
  'speech_to_text',
] as const

export type RoutedCapability = (typeof ROUTED_CAPABILITIES)[number]

/** Beside them, the log of calls knows others. */
export type Capability = RoutedCapability | 'budget_ai_apply' | 'connectivity_test'
