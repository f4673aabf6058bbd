/*
 * Starts a build on the server and follows it until it has succeeded or failed. `startLocalBuild`
 * clears the former build, posts the form and keeps the task id, then starts the poller. From
 * there `pollBuildProgress` writes the answers into the same refs, and stops the poller at the
 * first final status. A refused start ends as failed, while a poll that throws is only logged and
 * leaves the state as it was.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { sentenceOf } from '@/base/failure'
import { ask } from '@/link/requests/ask'
import type { BuildProgress } from '@/protocol/console/releases'
import { showAppAlert } from '@/ui/dialogs/dialogs'
import { shared } from '../../kept'
import { createVisibilityPoller } from './create-visibility-poller'
import { findNumberGap, type PackageForm } from './package-form'

const STATES: Record<BuildProgress['status'], string> = {
  pending: '正在准备 GitHub Actions / 小程序构建引擎...',
  running: '正在极速编译与打包中...',
  success: '恭喜！构建完成并已全量上架生效',
  failed: '构建中断，请排查控制台日志',
}

/** A release that the server builds and publishes by itself. No button starts one, as long as no server can. */
export const useServerBuild = shared(() => {
  const buildTaskId = ref('')
  const buildStatus = ref<BuildProgress['status']>()
  const buildStep = ref('')
  const buildLogs = ref<string[]>([])
  const buildResult = shallowRef<Pick<BuildProgress, 'download_url' | 'backup_download_url' | 'file_size'>>()
  const buildErrorMessage = ref('')
  // Pending and running count as building. Undefined means that there is no build to tell of.
  const isBuilding = computed(() => ![undefined, 'success', 'failed'].includes(buildStatus.value))
  const buildStatusText = computed(() => buildStatus.value && STATES[buildStatus.value])

  const poller = createVisibilityPoller(pollBuildProgress, {
    onError: (error) => console.error('Polling build progress error:', error),
  })
  onScopeDispose(poller.stop)

  function forgetBuild() {
    // The poller has to stop first, or it would go on asking with an emptied task id.
    poller.stop()
    buildStatus.value = buildResult.value = undefined
    buildTaskId.value = buildStep.value = buildErrorMessage.value = ''
    buildLogs.value = []
  }

  async function startLocalBuild(form: PackageForm) {
    const gap = findNumberGap(form)
    if (gap) return showAppAlert(gap)
    forgetBuild()
    buildStatus.value = 'pending'
    buildStep.value = '准备任务'
    buildLogs.value = ['[Client] 正在向服务器提交原生编译发布请求...']
    try {
      const { platform, version_name, title, release_notes } = form
      // The server gets numbers: a version code typed as "352" goes out as 352, and a ticked force
      // flag as 1.
      const [version_code, is_force] = [Number(form.version_code), form.is_force ? 1 : 0] as const
      const body = { platform, version_name, version_code, title, release_notes, is_force }
      const { task_id } = await ask('POST /api/admin/versions/build-local', { body }, '触发本地构建失败')
      // The id must be set before the poller starts, because each poll reads it from here.
      buildTaskId.value = task_id
      buildStatus.value = 'running'
      buildLogs.value.push(`[Client] 任务已创建: ${task_id}，正在连接控制台日志流...`)
      poller.start()
    } catch (error) {
      buildStatus.value = 'failed'
      buildErrorMessage.value = sentenceOf(error, '触发构建失败')
      buildLogs.value.push(`[Client ERROR] ${buildErrorMessage.value}`)
    }
  }

  async function pollBuildProgress(signal: AbortSignal) {
    const question = { query: { task_id: buildTaskId.value } }
    const told = await ask('GET /api/admin/versions/build-progress', question, '获取构建进度失败', { signal })
    // An answer that comes after the abort must not write over a state that was cleared or belongs
    // to a newer build.
    if (signal.aborted) return
    buildStatus.value = told.status
    buildStep.value = told.current_step || buildStep.value
    // The list from the server replaces the shown one, including the client's own lines. An empty
    // list keeps what is there.
    if (told.logs?.length) buildLogs.value = told.logs
    // The computed already sees the status set above, so an unfinished build leaves here and the
    // poller keeps running.
    if (isBuilding.value) return
    poller.stop()
    if (told.status === 'success') buildResult.value = told
    else buildErrorMessage.value = told.error || '构建过程中断'
  }

  return {
    buildTaskId,
    buildStatus,
    buildStep,
    buildLogs,
    buildResult,
    buildErrorMessage,
    isBuilding,
    buildStatusText,
    startLocalBuild,
    forgetBuild,
  }
})
