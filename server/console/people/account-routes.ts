/*
 * Lets operators make, ban, reset and remove accounts, and adjust points. Each handler reads the
 * person or the new name first, so a refusal comes before anything is changed, then makes the
 * change and writes it to the operators' log. Where a password is set, its hash is awaited before
 * the transaction opens, and the log entry goes into that transaction with the change. Masked
 * numbers may be used for confirming and appear in replies, while the log gets the full one.
 */
import {
  AccountRemoval,
  AccountState,
  NewAccount,
  NewSubAccount,
  PasswordReset,
  PointsAdjustment,
} from '@/protocol/console/accounts'
import type { Household } from '../../household'
import { hashNewPassword, readNewName } from '../../sign-in/new-account'
import { bookPoints, pointsOf } from '../../people/points'
import { readName, requirePerson, type User } from '../../people/users'
import { guardPhone } from '../../requests/masks'
import { Refusal } from '../../requests/refusal'
import { serve, type App } from '../../requests/serve'
import { assertUnlocked } from '../require-operator'
import { addAccount, addSubAccount, requireOrdinary, setPassword, setStatus } from './accounts'
import { clearRemains } from './remains'
import { archivePerson, deletePerson } from './remove-person'

export function accountRoutes(app: App, { database, log }: Household) {
  // Called once, when the routes are set up; the function it gives is called again after each
  // purge.
  const clear = clearRemains(app, database)

  serve(app, 'POST /api/admin/users', { needs: 'operator', takes: NewAccount }, async (request) => {
    const { username, password, nickname, role } = request.body
    // The route lets in any operator, locked or not. Making another operator asks for more, and
    // this comes before the costly hash.
    if (role === 'admin') assertUnlocked(request)
    const phone = readNewName(username)
    const hash = await hashNewPassword(password)
    // If the name is taken, `addAccount` throws and no log entry is written.
    database.transaction(() => {
      addAccount(database, { phone, password: hash, nickname, role })
      log(request, `新建了${role === 'admin' ? '管理员' : '账号'} ${phone}`)
    })
    return { data: { username: phone } }
  })

  serve(app, 'POST /api/admin/sub-accounts', { needs: 'unlocked', takes: NewSubAccount }, async (request) => {
    const { parent_user_id, username, password, nickname } = request.body
    const phone = readNewName(username)
    const hash = await hashNewPassword(password)
    database.transaction(() => {
      // Gives back the main account, whose name the log needs.
      const main = addSubAccount(database, parent_user_id, { phone, password: hash, nickname })
      log(request, `为 ${main.phone} 开通了子账号 ${phone}`)
    })
    return { status: 'ok' }
  })

  serve(app, 'POST /api/admin/users/:user/status', { needs: 'operator', takes: AccountState }, (request) => {
    const { params, body } = request
    database.transaction(() => {
      const person = requireOrdinary(database, params.user)
      setStatus(database, person, body.status)
      log(request, `${body.status ? '解封' : '封禁'}了账号 ${person.phone}`)
    })
    return { status: 'ok' }
  })

  serve(
    app,
    'POST /api/admin/users/:user/reset-password',
    { needs: 'unlocked', takes: PasswordReset },
    async (request) => {
      const hash = await hashNewPassword(request.body.new_password)
      database.transaction(() => {
        // Looked up only after the hash is ready, so the person is as they are now and not as they
        // were before the wait.
        const person = requirePerson(database, request.params.user)
        setPassword(database, person, hash)
        log(request, `重置了 ${person.phone} 的登录密码`)
      })
      return { status: 'ok' }
    },
  )

  serve(
    app,
    'DELETE /api/admin/users/:user',
    { needs: 'operator', once: true, asks: AccountRemoval },
    (request) => {
      const { params, query, isUnlocked } = request
      // Nothing but the text `true` purges; a missing or different value archives, which keeps the
      // data.
      const isPurge = query.purge === 'true'
      // Read before the removal, because the log and the reply still need the phone when the row
      // may be gone.
      const person = requireOrdinary(database, params.user)
      assertConfirmed(person, query.confirm_text)
      if (isPurge) deletePerson(database, person)
      else archivePerson(database, person)
      log(request, `${isPurge ? '注销了账号' : '归档了账号'} ${person.phone}`)
      // A purge can leave data behind, such as books, which is cleared here. An archived account
      // keeps its data, so there is nothing to clear.
      if (isPurge) clear()
      const name = guardPhone(person.phone, isUnlocked)
      return { message: isPurge ? `用户 [${name}] 已安全清理` : `用户 [${name}] 已归档，数据仍然保留` }
    },
  )

  serve(
    app,
    'POST /api/v1/admin/ai/adjust-user-points',
    { needs: 'operator', once: true, takes: PointsAdjustment },
    (request) => {
      const { user_id, delta_points, reason } = request.body
      const person = requirePerson(database, user_id)
      const balance = pointsOf(database, user_id, 'ai_points')
      // With 105000 points, taking 105001 would leave -1 and is refused, while taking 105000
      // leaves 0. Nothing is awaited between reading the balance and booking, so no other request
      // to this process can come between.
      const new_balance = balance + delta_points
      if (new_balance < 0) throw new Refusal(422, `点数不足，最多可扣减 ${balance} 点`)
      bookPoints(database, user_id, { ai_points: delta_points, reason })
      log(request, `调整了 ${person.phone} 的 AI 点数：${delta_points}（${reason}）`)
      return { message: `已调整 AI 点数，当前可用 ${new_balance} 点`, new_balance }
    },
  )
}

/** While locked, an operator can only type what they see of a number. */
function assertConfirmed({ phone }: User, typed = '') {
  // `137****0003` confirms as well as the whole number. The typed text goes through `readName`
  // first, and is then compared with `confirm` in small letters.
  const text = readName(typed)
  if (![phone, guardPhone(phone, false), 'confirm'].includes(text)) {
    throw new Refusal(422, '请输入账号或 CONFIRM 确认删除')
  }
}
