import type { AIProviderConfig, NewAIProvider, ProviderType } from '@/protocol/console/ai'
import { coreCapabilities } from '../capabilities'

/** How a service is spoken with, in the order of the choice. */
export const PROVIDER_TYPES = [
  ['openai_compatible', 'OpenAI Compatible (第三方中转 / One API / 标准)'],
  ['anthropic', 'Anthropic Claude 原生协议 (/v1/messages)'],
  ['deepseek', 'DeepSeek 官方 API'],
  ['qwen', '通义千问 (DashScope)'],
  ['ollama', '本地 Ollama (内网部署)'],
] as const satisfies [ProviderType, string][]

export const QUICK_MODELS = [
  'gpt-5.6-sol',
  'deepseek-v4-flash-vision-exp',
  'deepseek-chat',
  'gpt-4o-mini',
  'claude-3-5-sonnet-20241022',
  'whisper-1',
  'qwen-plus',
]

/** For a new provider, or with what is known of one. Its key is never told. */
export const providerForm = (provider?: AIProviderConfig): NewAIProvider => ({
  name: provider?.name ?? '',
  provider_type: provider?.provider_type ?? 'openai_compatible',
  base_url: provider?.base_url ?? '',
  model: provider?.model ?? '',
  api_key: '',
  capabilities: provider ? [...provider.capabilities] : coreCapabilities.map(({ key }) => key),
  enabled: provider?.enabled ?? true,
})

/** The root of a service: people copy the address of its chat, too. */
export const rootAddress = (typed: string) =>
  typed
    .trim()
    .replace(/\/chat\/completions\/?$/, '')
    .replace(/\/+$/, '')
