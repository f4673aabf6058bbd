/*
 * Lists the AI providers and carries out what operators do with them: create, edit, rotate a key,
 * switch, test and delete. The dialogs open through `whenUnlocked`, with the provider in question
 * set before the dialog shows. Switching, testing and deleting each end in `onChange`, which has
 * to reread the lists, since nothing here does so itself. Test results are held by provider id,
 * apart from the list, so a reread leaves them standing.
 */
import { reactive, ref, shallowRef } from 'vue'
import { sentenceOf } from '@/base/failure'
import { ask } from '@/link/requests/ask'
import type { AIProviderConfig } from '@/protocol/console/ai'
import { showAppAlert, showAppConfirm } from '@/ui/dialogs/dialogs'
import { useAnswer } from '@/ui/use-answer'
import { useDeed } from '@/ui/use-deed'
import { kept } from '../../../kept'
import { usePrivacy } from '../../../privacy/use-privacy'
import { useUnlockedDeed } from '../../../privacy/use-unlocked-deed'

/** A model at home may have to be loaded first. */
const TEST_PATIENCE = 60_000

interface ProviderTestResult {
  ok: boolean
  latency_ms: number
  message: string
}

/** By the ids of the providers. */
const useTestResults = kept(() => reactive(new Map<string, ProviderTestResult>()))

export type Providers = ReturnType<typeof useProviders>

/** The services that answer. What changes one of them, or asks it, changes other parts of the page too. */
export function useProviders(onChange: () => void) {
  const { answer, failure, again } = useAnswer(() =>
    ask('GET /api/v1/admin/ai/providers', {}, '获取 AI 提供商失败'),
  )
  const { whenUnlocked } = usePrivacy()
  const { attempt, isBusyWith } = useUnlockedDeed()
  // Tests have a deed of their own, apart from the unlocked one, so `isTesting` and `isBusyWith`
  // tell different things.
  const { attempt: attemptTest, isBusyWith: isTesting } = useDeed()
  const testResults = useTestResults()

  const showAIProviderModal = ref(false)
  const editingAIProvider = shallowRef<AIProviderConfig>()
  const showRotateSecretModal = ref(false)
  const rotatingProvider = shallowRef<AIProviderConfig>()

  // Without a provider the dialog is for a new one, and the one edited before is cleared.
  const open = (provider?: AIProviderConfig) =>
    whenUnlocked(() => {
      editingAIProvider.value = provider
      showAIProviderModal.value = true
    })

  const openRotateSecretModal = (provider: AIProviderConfig) =>
    whenUnlocked(() => {
      rotatingProvider.value = provider
      showRotateSecretModal.value = true
    })

  const handleToggleProvider = ({ id, name, ...provider }: AIProviderConfig) => {
    const enabled = !provider.enabled
    const toggle = async () => {
      const sent = { provider: id, body: { enabled } }
      await ask('PATCH /api/v1/admin/ai/providers/:provider', sent, '修改 AI 提供商失败')
      void showAppAlert(`Provider [${name}] 已${enabled ? '启用' : '停用'}`, '状态已更新', '✅')
    }
    // `finally` lets the page reread after a failure too, as the change may have arrived although
    // its answer did not.
    return attempt('错误', toggle, '切换状态失败', id).finally(onChange)
  }

  const handleTestProvider = ({ id, name }: AIProviderConfig) => {
    const test = async () => {
      const sent = { provider: id, body: { capability: 'transaction_text_parse' } } as const
      const way = { patience: TEST_PATIENCE }
      const path = 'POST /api/v1/admin/ai/providers/:provider/test'
      // A request that fails outright is noted as a result with 0 ms, then thrown on so that
      // `attemptTest` learns of it as well.
      const tested = await ask(path, sent, '连通性测试未通过', way).catch((error: unknown) => {
        testResults.set(id, { ok: false, latency_ms: 0, message: sentenceOf(error, '测试异常') })
        throw error
      })
      const { ok, latency_ms, code = '调用失败', message } = tested
      // The server's own words come first. Without them, a success after 420 ms reads '响应延迟:
      // 420ms', and a failure names its code.
      const told = message || (ok ? `响应延迟: ${latency_ms}ms` : `异常: ${code}`)
      testResults.set(id, { ok, latency_ms, message: told })
      if (ok) {
        const spent = message || `响应耗时: ${latency_ms}ms`
        void showAppAlert(`Provider [${name}] 测试连通成功！\n${spent}`, '连通性测试通过 ⚡', '⚡')
      } else {
        const report = `Provider [${name}] 连通测试诊断报告：\n\n${message || code}`
        void showAppAlert(report, '连通诊断提示', '⚠️')
      }
    }
    return attemptTest('错误', test, '测速请求失败', id).finally(onChange)
  }

  const handleDeleteProvider = ({ id, name }: AIProviderConfig) => {
    const remove = async () => {
      const question = `确定要删除 AI Provider [${name}] 吗？\n删除后将同时解绑所有使用该节点的能力路由。`
      // The question is part of the deed: declining ends it without a request, and `onChange`
      // still runs.
      if (!(await showAppConfirm(question, '删除 Provider 确认', '🗑️'))) return
      await ask('DELETE /api/v1/admin/ai/providers/:provider', { provider: id }, '删除 AI 提供商失败')
      void showAppAlert(`Provider [${name}] 已安全删除`, '删除成功', '✅')
    }
    return attempt('错误', remove, '删除 Provider 失败', id).finally(onChange)
  }

  return {
    aiProvidersList: answer,
    failure,
    again,
    // An id that is not in the list, or a list not read yet, gives back the id itself.
    getProviderNameById: (id: string) => answer.value?.find((provider) => provider.id === id)?.name ?? id,
    isBusyWith,
    isTesting,
    testResults,
    showAIProviderModal,
    editingAIProvider,
    // Wrapped so that a click event handed to it is not taken for a provider to edit.
    openCreateProviderModal: () => open(),
    openEditProviderModal: open,
    showRotateSecretModal,
    rotatingProvider,
    openRotateSecretModal,
    handleToggleProvider,
    handleTestProvider,
    handleDeleteProvider,
    onChange,
  }
}
