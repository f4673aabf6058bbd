import { randomBytes } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { digestOf } from '../requests/digest'
import { Refusal } from '../requests/refusal'
import type { App } from '../requests/serve'

const CLOSES_AFTER = 30 * 60_000

/** What a request says about who sends it. */
export type Sender = Pick<FastifyRequest, 'user' | 'login' | 'headers'>

interface OpenVault {
  userId: string
  login: string
  usedAt: number
}

/** Knows who has opened their vault, and for which login. It keeps that in memory: a restart locks them all. */
export function createVaultTokens() {
  const vaults = new Map<string, OpenVault>()

  function open({ user, login }: Sender): string {
    for (const [digest, { usedAt }] of vaults) if (hasClosed(usedAt)) vaults.delete(digest)
    const token = randomBytes(32).toString('base64url')
    vaults.set(digestOf(token), { userId: user.id, login, usedAt: Date.now() })
    return token
  }

  /** Whether the request carries a token that is still good. It stays so for another while. */
  function isOpen({ user, login, headers }: Sender): boolean {
    const vault = vaults.get(digestOf(String(headers['x-vault-token'])))
    if (!vault || vault.userId !== user.id || vault.login !== login || hasClosed(vault.usedAt)) return false
    vault.usedAt = Date.now()
    return true
  }

  function closeAll(userId: string) {
    for (const [digest, vault] of vaults) if (vault.userId === userId) vaults.delete(digest)
  }

  return { open, isOpen, closeAll }
}

const hasClosed = (usedAt: number) => usedAt <= Date.now() - CLOSES_AFTER

export type VaultTokens = ReturnType<typeof createVaultTokens>

/** Lets only those through to the routes of `scope` who have opened their vault. */
export function requireVault(scope: App, tokens: VaultTokens) {
  scope.addHook('preValidation', async (request) => {
    if (!tokens.isOpen(request)) throw new Refusal(423, '金库已锁定，请输入 PIN 解锁')
  })
}
