/*
 * Gives each capability key its wording and icon, and derives from that one table the choices for
 * routing, the badges in lists and the options of the log filter. Keys that come from the server
 * are looked up through `known`, so that a strange one falls back to its own text.
 */
import { ROUTED_CAPABILITIES, type Capability } from '@/ledger/assistant/capabilities'

/** What models do, as operators read it: in full, and in a table. */
const CAPABILITIES: Record<Capability, { name: string; label: string; icon: string }> = {
  transaction_text_parse: { name: '一句话记账文本解析', label: '一句话记账', icon: '💬' },
  receipt_vision: { name: '纸质小票视觉识别', label: '纸质小票识别', icon: '🧾' },
  bill_screenshot_vision: { name: '账单截图批量识别', label: '账单截图批量识别', icon: '📸' },
  insight_narration: { name: '财务洞察与周期账单生成', label: '财务洞察与周期账单', icon: '📊' },
  speech_to_text: { name: '语音听写流转', label: '语音听写流转', icon: '🎙️' },
  budget_ai_apply: { name: 'AI 智能预算推荐', label: 'AI 智能预算推荐', icon: '💰' },
  connectivity_test: { name: 'Provider 连通性探测', label: '连通性探测', icon: '⚡' },
}

export const coreCapabilities = ROUTED_CAPABILITIES.map((key) => ({ key, label: CAPABILITIES[key].name }))

export const capabilityName = (key: string) => known(key)?.name ?? key

/** An old call may have been for something that has no name here. */
export const getCapabilityBadge = (key: string) => known(key) ?? { label: key || '通用任务', icon: '🤖' }

/**
 * Asking for own keys only keeps a key such as 'toString' from finding what every object inherits.
 */
const known = (key: string) =>
  Object.hasOwn(CAPABILITIES, key) ? CAPABILITIES[key as Capability] : undefined

/**
 * Pairs of value and text. The first value, 'all', is the one that the call log reads as no
 * filter.
 */
export const CAPABILITY_CHOICES = [
  ['all', '🌐 全部功能业务场景'],
  ...Object.entries(CAPABILITIES).map(
    ([key, { name, label, icon }]) => [key, `${icon} ${key === 'connectivity_test' ? name : label}`] as const,
  ),
] as const
