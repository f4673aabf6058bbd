import { randomUUID } from 'node:crypto'
import type {
  MessagesPage,
  MessagesQuestion,
  NewMessage,
  PushNotificationTask,
} from '@/protocol/console/messages'
import type { Database } from '../database/database'
import { findUserByName, readName } from '../people/users'
import { findsPhone, guardPhone } from '../requests/masks'
import { pageOf } from '../requests/pages'
import { Refusal } from '../requests/refusal'
import { sendDue } from './send-due'

const USUAL_PAGE_SIZE = 15
const CHOSEN = ['status', 'category', 'target_type'] as const

/** What a message says, to whom, and with which gift. */
const CONTENT = `title, content, category, target_type, target_user_phone, action_url, cover_image_url,
  reward_type, reward_points, reward_ai_points, reward_expire_days`

type StoredTask = Omit<PushNotificationTask, 'target_user_phone'> & { target_user_phone: string | null }

/** The newest first, by the time at which they were or will be sent. */
export function listTasks(database: Database, question: MessagesQuestion, isUnlocked: boolean): MessagesPage {
  sendDue(database)
  const tasks = database
    .all<StoredTask>('SELECT * FROM notices ORDER BY coalesce(sent_at, scheduled_at) DESC, rowid DESC')
    .map((task) => ({ ...task, target_user_phone: task.target_user_phone ?? '' }))
  const found = tasks.filter((task) => isWanted(task, question, isUnlocked))
  const { start, page_size, ...shown } = pageOf(found.length, {
    page: question.page,
    page_size: question.size ?? USUAL_PAGE_SIZE,
  })
  const countOf = (wanted: string) => tasks.filter(({ status }) => status === wanted).length
  return {
    is_masked: !isUnlocked,
    items: found.slice(start, start + page_size).map((task) => ({
      ...task,
      target_user_phone: guardPhone(task.target_user_phone, isUnlocked),
    })),
    ...shown,
    stats: {
      total_tasks: tasks.length,
      sent_tasks_count: countOf('SENT'),
      pending_count: countOf('PENDING'),
      total_reached: tasks.reduce((total, { sent_count }) => total + sent_count, 0),
    },
  }
}

function isWanted(
  { title, content, target_user_phone, ...task }: PushNotificationTask,
  { search = '', ...wanted }: MessagesQuestion,
  isUnlocked: boolean,
): boolean {
  const text = search.trim().toLowerCase()
  const isSaid = [title, content].some((part) => part.toLowerCase().includes(text))
  return (
    CHOSEN.every((key) => !wanted[key] || wanted[key] === task[key]) &&
    (isSaid || findsPhone(target_user_phone, text, isUnlocked))
  )
}

/** Sends a message, or lets it wait for its time. */
export function addTask(database: Database, message: NewMessage): PushNotificationTask {
  const { reward_type, reward_points, reward_ai_points, target_type, scheduled_at } = message
  const gives = (kind: string) => [kind, 'COMBO'].includes(reward_type)
  if (gives('POINTS') !== reward_points > 0 || gives('AI_POINTS') !== reward_ai_points > 0) {
    throw new Refusal(422, '福利种类与数量不一致')
  }
  const time = scheduled_at === null ? undefined : new Date(scheduled_at)
  if (time && Number.isNaN(time.getTime())) throw new Refusal(422, '预约时间无效')
  const person = target_type === 'USER' ? readName(message.target_user_phone ?? '') : null
  if (person !== null && !findUserByName(database, person)) {
    throw new Refusal(422, '没有这个用户，请核对手机号或账号')
  }

  const id = randomUUID()
  database.run(
    `INSERT INTO notices (id, status, scheduled_at, ${CONTENT})
     VALUES (@id, 'PENDING', @scheduled_at, ${CONTENT.replace(/\w+/g, '@$&')})`,
    {
      ...message,
      id,
      scheduled_at: time?.toISOString() ?? null,
      target_user_phone: person,
      action_url: message.action_url ?? null,
      cover_image_url: message.cover_image_url ?? null,
    },
  )
  return findTask(database, id)
}

/** Sends the same once more, as a new message with a gift of its own. */
export function resendTask(database: Database, { id }: PushNotificationTask): PushNotificationTask {
  const copy = randomUUID()
  const query = `INSERT INTO notices (id, status, ${CONTENT}) SELECT ?, 'PENDING', ${CONTENT} FROM notices WHERE id = ?`
  database.run(query, copy, id)
  return findTask(database, copy)
}

export function cancelTask(database: Database, { id, status }: PushNotificationTask) {
  if (status !== 'PENDING') throw new Refusal(409, '只有待发送的任务才能取消')
  database.run(`UPDATE notices SET status = 'CANCELLED' WHERE id = ?`, id)
}

/** It vanishes from the phones, too. */
export const deleteTask = (database: Database, { id }: PushNotificationTask) =>
  database.run('DELETE FROM notices WHERE id = ?', id)

/** As it is now: sent, if its time has passed. */
export function findTask(database: Database, id: string): PushNotificationTask {
  sendDue(database)
  const task = database.get<PushNotificationTask>('SELECT * FROM notices WHERE id = ?', id)
  if (!task) throw new Refusal(404, '这条推送任务已不存在')
  return task
}
