/*
 * Runs the server build composable inside a component that renders nothing, with the requests and
 * the timeouts replaced. A poll takes the next entry of `told`, and `ask` moves the clock by the
 * two seconds that bring one poll. The tests compare status, step and last log line, and look into
 * `sent` for what went out.
 */
import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { answerRequests, emptyDevice, refusal, signInHere, type SentRequest } from '@/link/test-household'
import type { BuildProgress } from '@/protocol/console/releases'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { mountInConsole } from '../../test-console'
import { newPackageForm } from './package-form'
import { useServerBuild } from './use-server-build'

const ROOT = '/api/admin/versions'
const FORM = newPackageForm('all', [])

let build: ReturnType<typeof useServerBuild>
let page: VueWrapper
let sent: SentRequest[]
/** What the server tells, one answer after the other. */
let told: (Partial<BuildProgress> | Response)[]

beforeEach(async () => {
  emptyDevice()
  await signInHere()
  // With only the timeouts faked, promises still settle by themselves, while the polls wait until
  // a test moves the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // A refused poll ends in console.error, which would fill the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  sent = answerRequests({
    [`POST ${ROOT}/build-local`]: { task_id: 'a b' },
    [`GET ${ROOT}/build-progress`]: () => told.shift(),
  })
  page = mountInConsole(
    defineComponent(() => {
      build = useServerBuild()
      return () => null
    }),
  )
})

afterEach(() => {
  page.unmount()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const state = () => [build.buildStatus.value, build.buildStep.value, build.buildLogs.value.at(-1)]
const ask = () => vi.advanceTimersByTimeAsync(2_000)

test('a build is followed until it is published', async () => {
  told = [
    { status: 'running', current_step: '编译', logs: ['one', 'two'] },
    refusal(500),
    { status: 'running', current_step: '', logs: [] },
    { status: 'success', logs: ['done'], download_url: '/download/hehe.apk', file_size: '12.6 MB' },
  ]
  await build.startLocalBuild(FORM)
  expect(sent[0]!.body).toEqual({
    platform: 'all',
    version_name: 'v2.0.137',
    version_code: 352,
    title: FORM.title,
    release_notes: FORM.release_notes,
    is_force: 0,
  })
  expect(state()).toEqual(['running', '准备任务', '[Client] 任务已创建: a b，正在连接控制台日志流...'])
  await ask()
  expect(state()).toEqual(['running', '编译', 'two'])
  // These two polls take the refusal and then the answer with an empty step and no logs. Neither
  // may wipe what the first poll brought.
  await ask()
  await ask()
  expect(state()).toEqual(['running', '编译', 'two'])
  expect(build.isBuilding.value).toBe(true)
  await ask()
  expect(state()).toEqual(['success', '编译', 'done'])
  expect([build.isBuilding.value, build.buildResult.value?.file_size]).toEqual([false, '12.6 MB'])
  // A further minute brings no request. What remains is the POST, which has no task id in its
  // query, and four polls, the last of which ended the build.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sent.map(({ query }) => query.task_id)).toEqual([undefined, 'a b', 'a b', 'a b', 'a b'])
})

test('a build that fails says why, and one that is refused never begins', async () => {
  told = [{ status: 'failed', error: '' }]
  await build.startLocalBuild(FORM)
  await ask()
  // The empty error text of the server is replaced by a general one.
  expect([build.buildStatus.value, build.buildErrorMessage.value]).toEqual(['failed', '构建过程中断'])

  answerRequests({ [`POST ${ROOT}/build-local`]: refusal(422, { detail: '这台服务器不能构建安装包' }) })
  await build.startLocalBuild(FORM)
  expect(state()).toEqual(['failed', '准备任务', '[Client ERROR] 这台服务器不能构建安装包'])

  // The gap is found before the first await, so the message is there without awaiting the call.
  void build.startLocalBuild({ ...FORM, version_code: '' })
  expect(globalDialog.message).toBe('请完整填写版本名与版本号')
})

test('whoever signs out follows nothing any more', async () => {
  told = [{ status: 'running' }, { status: 'running' }]
  await build.startLocalBuild(FORM)
  await ask()
  page.unmount()
  await vi.advanceTimersByTimeAsync(60_000)
  // The poll before the unmount took one of the two answers, and none came after it to take the
  // other.
  expect(told).toHaveLength(1)
})
