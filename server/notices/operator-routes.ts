import { MessagesQuestion, NewMessage, type PushNotificationTask } from '@/protocol/console/messages'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'
import { storeImage } from './images'
import { addTask, cancelTask, deleteTask, findTask, listTasks, resendTask } from './tasks'

const IMAGE = { largestFile: 5 * 2 ** 20, otherwise: '图片请保持在 5MB 以内' }

export function messageRoutes(app: App, { database, log }: Household) {
  serve(
    app,
    'GET /api/admin/push-notifications',
    { needs: 'operator', asks: MessagesQuestion },
    ({ query, isUnlocked }) => listTasks(database, query, isUnlocked),
  )

  serve(
    app,
    'POST /api/admin/push-notifications',
    { needs: 'operator', takes: NewMessage, once: true },
    (request) => {
      const task = addTask(database, request.body)
      log(request, `新建了消息「${task.title}」`)
      return { message: tellOutcome(task) }
    },
  )

  serve(
    app,
    'POST /api/admin/push-notifications/upload-image',
    { needs: 'operator', form: IMAGE },
    (request) =>
      database.transaction(() => {
        const url = storeImage(database, request.body.files.file?.[0])
        log(request, `上传了消息图片 ${url}`)
        return { url }
      }),
  )

  serve(
    app,
    'POST /api/admin/push-notifications/:id/resend',
    { needs: 'operator', once: true },
    (request) => {
      const task = resendTask(database, findTask(database, request.params.id))
      log(request, `重新发送了消息「${task.title}」`)
      return { message: tellOutcome(task) }
    },
  )

  serve(app, 'POST /api/admin/push-notifications/:id/cancel', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const task = findTask(database, request.params.id)
      cancelTask(database, task)
      log(request, `取消了消息「${task.title}」`)
      return { status: 'ok' }
    }),
  )

  serve(app, 'DELETE /api/admin/push-notifications/:id', { needs: 'operator' }, (request) =>
    database.transaction(() => {
      const task = findTask(database, request.params.id)
      deleteTask(database, task)
      log(request, `删除了消息「${task.title}」`)
      return { status: 'ok' }
    }),
  )
}

const tellOutcome = ({ status, sent_count }: PushNotificationTask) =>
  status === 'SENT' ? `已发送给 ${sent_count} 位用户` : '已加入定时队列，到时自动发送'
