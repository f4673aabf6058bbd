import { NewPin, PinQuestion, type VaultOpened } from '@/protocol/vault'
import type { Household } from '../household'
import { hashPassword, isPassword } from '../people/passwords'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import type { Sender } from './tokens'

/** Four digits are soon guessed. After so many wrong ones in a row only the login password helps. */
const MOST_WRONG = 10
const CHANGED = '金库 PIN 刚在别的设备上修改过，请重新解锁'
const WRONG_PIN = { code: 'INVALID_VAULT_PIN', message: '密码错误，请重新输入' }

// 401, 403 and 423 throw people out of the vault, and a typo must not: whatever is wrong with a PIN is a 400.

export function pinRoutes(app: App, { database, trials, vaults: tokens }: Household) {
  /** Who is setting a PIN. It takes long on purpose, and everybody who signs in waits for the same threads. */
  const setting = new Set<string>()

  serve(app, 'GET /api/v1/portfolio/vault/status', {}, ({ user }) => ({ has_pin: !!findVault(user.id) }))

  serve(app, 'POST /api/v1/portfolio/vault/verify-pin', { takes: PinQuestion }, async (request) => {
    const { body, user } = request
    const vault = findVault(user.id)
    if (!vault) throw new Refusal(400, '还没有设置金库 PIN')
    if (vault.wrong_pins >= MOST_WRONG) {
      throw new Refusal(400, `金库 PIN 已连续输错 ${MOST_WRONG} 次，请用登录密码重置`)
    }
    const right = await trials.attempt({ vault: user.id }, async () => {
      database.run('UPDATE vaults SET wrong_pins = wrong_pins + 1 WHERE user_id = ?', user.id)
      return isPassword(body.pin, vault.pin)
    })
    // Another device may have set a new PIN meanwhile.
    if (!right || findVault(user.id)?.pin !== vault.pin) {
      throw new Refusal(400, WRONG_PIN.message, WRONG_PIN)
    }
    database.run('UPDATE vaults SET wrong_pins = 0 WHERE user_id = ?', user.id)
    return { success: true, vault_token: tokens.open(request) }
  })

  serve(
    app,
    'POST /api/v1/portfolio/vault/set-pin',
    { takes: NewPin },
    async ({ body, user, login, headers }) => {
      const sender = { user, login, headers }
      const former = findVault(user.id)
      if (former && !tokens.isOpen(sender) && !(await knowsPassword(sender, body.master_password))) {
        throw new Refusal(423, '修改金库 PIN 前，请先解锁金库，或验证登录密码')
      }
      if (setting.has(user.id)) throw new Refusal(423, CHANGED)
      setting.add(user.id)
      const pin = await hashPassword(body.pin).finally(() => setting.delete(user.id))
      return database.transaction((): VaultOpened => {
        if (findVault(user.id)?.pin !== former?.pin) {
          throw new Refusal(423, CHANGED)
        }
        database.run('REPLACE INTO vaults (user_id, pin) VALUES (?, ?)', user.id, pin)
        database.run('DELETE FROM passkeys WHERE user_id = ?', user.id)
        tokens.closeAll(user.id)
        return { success: true, vault_token: tokens.open(sender) }
      })
    },
  )

  const findVault = (userId: string) =>
    database.get<{ pin: string; wrong_pins: number }>('SELECT * FROM vaults WHERE user_id = ?', userId)

  const knowsPassword = async ({ login, user }: Sender, password?: string) =>
    Boolean(password) && trials.attempt({ login }, () => isPassword(password!, user.password))
}
