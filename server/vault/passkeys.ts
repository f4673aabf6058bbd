import type { AuthenticatorTransportFuture } from '@simplewebauthn/server'
import type { IncomingHttpHeaders } from 'node:http'
import { PasskeyAssertion, PasskeyRegistration, type PasskeyOptions } from '@/protocol/vault'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { createChallenges, findPlace, type Place } from './challenges'
import { requireVault } from './tokens'

interface Passkey {
  id: string
  public_key: Buffer<ArrayBuffer>
  counter: number
  /** A JSON list. */
  transports: string
}

const NOT_VERIFIED = '通行密钥没有通过验证，请使用金库 PIN'

/** It is large, and most people never need it. */
const loadChecks = () => import('@simplewebauthn/server')
const loadReaders = () => import('@simplewebauthn/server/helpers')

export function passkeyRoutes(app: App, { database, vaults: tokens }: Household) {
  const challenges = createChallenges()

  serve(app, 'GET /api/v1/portfolio/vault/webauthn/status', {}, ({ user, headers }) => {
    const place = findPlace(headers)
    return { configured: Boolean(place), registered: Boolean(place && listPasskeys(user.id, place).length) }
  })

  app.register(async (opened: App) => {
    requireVault(opened, tokens)

    serve(
      opened,
      'POST /api/v1/portfolio/vault/webauthn/registration/options',
      {},
      async ({ user, headers }) => {
        const place = placeOf(headers)
        const { generateRegistrationOptions } = await loadChecks()
        const publicKey = await generateRegistrationOptions({
          rpName: '禾禾记账',
          rpID: place.host,
          userID: new TextEncoder().encode(user.id),
          userName: user.phone,
          userDisplayName: user.nickname || user.phone,
          excludeCredentials: listPasskeys(user.id, place).map(describePasskey),
          authenticatorSelection: { residentKey: 'preferred', userVerification: 'required' },
        })
        return offer('registration', user.id, place, publicKey)
      },
    )

    serve(
      opened,
      'POST /api/v1/portfolio/vault/webauthn/registration/verify',
      { takes: PasskeyRegistration },
      async ({ body, user, login, headers }) => {
        const { origin, host, text } = challenges.take(body.challenge_id, user.id, 'registration')
        const { verifyRegistrationResponse } = await loadChecks()
        const { response } = body.credential
        if (!(await isWithoutCertificate(response.attestationObject).catch(refuse))) refuse()
        const { registrationInfo } = await verifyRegistrationResponse({
          response: {
            ...body.credential,
            authenticatorAttachment: undefined,
            response: { ...response, transports: undefined },
          },
          expectedChallenge: text,
          expectedOrigin: origin,
          expectedRPID: host,
          requireUserVerification: true,
        }).catch(refuse)
        if (!registrationInfo) throw new Refusal(400, NOT_VERIFIED)
        // A new PIN has removed all passkeys meanwhile, and this one is as old.
        if (!tokens.isOpen({ user, login, headers })) throw new Refusal(423, '金库已锁定，请输入 PIN 解锁')
        const { id, publicKey, counter } = registrationInfo.credential
        if (database.get('SELECT 1 FROM passkeys WHERE id = ?', id)) throw new Refusal(400, NOT_VERIFIED)
        database.run(
          `INSERT INTO passkeys (id, user_id, host, public_key, counter, transports) VALUES (?, ?, ?, ?, ?, ?)`,
          id,
          user.id,
          host,
          Buffer.from(publicKey),
          counter,
          JSON.stringify(response.transports),
        )
        return { success: true, registered: true }
      },
    )
  })

  serve(
    app,
    'POST /api/v1/portfolio/vault/webauthn/authentication/options',
    {},
    async ({ user, headers }) => {
      const place = placeOf(headers)
      const passkeys = listPasskeys(user.id, place)
      if (!passkeys.length) throw new Refusal(400, '还没有注册通行密钥，请使用金库 PIN')
      const { generateAuthenticationOptions } = await loadChecks()
      const publicKey = await generateAuthenticationOptions({
        rpID: place.host,
        allowCredentials: passkeys.map(describePasskey),
        userVerification: 'required',
      })
      return offer('authentication', user.id, place, publicKey)
    },
  )

  serve(
    app,
    'POST /api/v1/portfolio/vault/webauthn/authentication/verify',
    { takes: PasskeyAssertion },
    async ({ body, user, login, headers }) => {
      const { text, ...place } = challenges.take(body.challenge_id, user.id, 'authentication')
      const find = () => listPasskeys(user.id, place).find(({ id }) => id === body.credential.id)
      const passkey = find()
      if (!passkey) throw new Refusal(400, NOT_VERIFIED)
      const { verifyAuthenticationResponse } = await loadChecks()
      const { verified, authenticationInfo } = await verifyAuthenticationResponse({
        response: {
          ...body.credential,
          authenticatorAttachment: undefined,
          response: { ...body.credential.response, userHandle: undefined },
        },
        expectedChallenge: text,
        expectedOrigin: place.origin,
        expectedRPID: place.host,
        credential: {
          id: passkey.id,
          publicKey: new Uint8Array(passkey.public_key),
          counter: passkey.counter,
        },
        requireUserVerification: true,
      }).catch(refuse)
      if (!verified || !find()) throw new Refusal(400, NOT_VERIFIED)
      database.run('UPDATE passkeys SET counter = ? WHERE id = ?', authenticationInfo.newCounter, passkey.id)
      return { success: true, vault_token: tokens.open({ user, login, headers }) }
    },
  )

  function offer<Options extends { challenge: string }>(
    purpose: 'registration' | 'authentication',
    userId: string,
    place: Place,
    publicKey: Options,
  ): PasskeyOptions<Options> {
    const challenge = { ...place, purpose, userId, text: publicKey.challenge }
    return { challenge_id: challenges.keep(challenge), publicKey }
  }

  const listPasskeys = (userId: string, { host }: Place) =>
    database.all<Passkey>('SELECT * FROM passkeys WHERE user_id = ? AND host = ?', userId, host)
}

function placeOf(headers: IncomingHttpHeaders): Place {
  const place = findPlace(headers)
  if (place) return place
  throw new Refusal(400, '通行密钥只能用于带名称的地址，不能用于数字地址；在运行服务的电脑上请打开 localhost')
}

const describePasskey = ({ id, transports }: Passkey) => ({
  id,
  transports: JSON.parse(transports) as AuthenticatorTransportFuture[],
})

/**
 * A certificate would say who made the authenticator. Nobody asks for it, and the library would ask wherever it says that its
 * revocations stand.
 */
async function isWithoutCertificate(attestationObject: string): Promise<boolean> {
  const { decodeAttestationObject } = await loadReaders()
  const attestation = decodeAttestationObject(new Uint8Array(Buffer.from(attestationObject, 'base64url')))
  const format = attestation.get('fmt')
  return format === 'none' || (format === 'packed' && !attestation.get('attStmt').get('x5c'))
}

/** It says in English what was wrong with a signature. */
function refuse(): never {
  throw new Refusal(400, NOT_VERIFIED)
}
