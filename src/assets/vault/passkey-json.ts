/*
 * Turns the base64url text in the server's passkey options into bytes for `navigator.credentials`,
 * and the buffers of the resulting credential back into text for the server. Each direction has
 * one function for registration and one for signing in, and they share the helpers at the end.
 * Malformed text ends in a `Failure` before the browser is asked for anything.
 */
import { base64UrlDecode, base64UrlEncode } from '@/base/base64'
import { Failure } from '@/base/failure'
import type { PasskeyAssertion, PasskeyRegistration } from '@/protocol/vault'

// The server speaks JSON of passkeys, the browser bytes.

export function decodePasskeyCreationOptions(
  options: PublicKeyCredentialCreationOptionsJSON,
): PublicKeyCredentialCreationOptions {
  const { user, challenge, excludeCredentials } = options
  // The copy below passes both names on unchanged, so they are checked here; a missing `user`
  // fails the same test.
  if (typeof user?.name !== 'string' || typeof user.displayName !== 'string') {
    throw new Failure('服务端用户凭据选项无效')
  }
  return {
    ...(options as object as PublicKeyCredentialCreationOptions),
    challenge: decode(challenge),
    user: { ...user, id: decode(user.id) },
    excludeCredentials: decodeList(excludeCredentials),
  }
}

export function decodePasskeyRequestOptions(
  options: PublicKeyCredentialRequestOptionsJSON,
): PublicKeyCredentialRequestOptions {
  // The spread stands first so that the decoded fields replace their textual namesakes.
  return {
    ...(options as object as PublicKeyCredentialRequestOptions),
    challenge: decode(options.challenge),
    allowCredentials: decodeList(options.allowCredentials),
  }
}

export function encodeNewPasskey(credential: PublicKeyCredential): PasskeyRegistration['credential'] {
  // The cast fits only a credential from `credentials.create`. Where a browser lacks
  // `getTransports`, the list is empty.
  const response = credential.response as AuthenticatorAttestationResponse
  return {
    ...encodeCommon(credential),
    response: {
      clientDataJSON: encode(response.clientDataJSON),
      attestationObject: encode(response.attestationObject),
      transports: response.getTransports?.() ?? [],
    },
  }
}

export function encodeAssertion(credential: PublicKeyCredential): PasskeyAssertion['credential'] {
  // This one fits a credential from `credentials.get`. Its `userHandle` may be null and then stays
  // null.
  const response = credential.response as AuthenticatorAssertionResponse
  return {
    ...encodeCommon(credential),
    response: {
      clientDataJSON: encode(response.clientDataJSON),
      authenticatorData: encode(response.authenticatorData),
      signature: encode(response.signature),
      userHandle: response.userHandle && encode(response.userHandle),
    },
  }
}

const encodeCommon = (credential: PublicKeyCredential) => ({
  id: credential.id,
  rawId: encode(credential.rawId),
  type: 'public-key' as const,
  authenticatorAttachment: credential.authenticatorAttachment,
  clientExtensionResults: credential.getClientExtensionResults(),
})

/**
 * A missing list becomes an empty one, and of each entry only the `id` changes.
 */
const decodeList = (list?: PublicKeyCredentialDescriptorJSON[]) =>
  (Array.isArray(list) ? list : []).map((entry) => ({
    ...(entry as object as PublicKeyCredentialDescriptor),
    id: decode(entry.id),
  }))

function decode(text: string): Uint8Array<ArrayBuffer> {
  // Refuses empty text, padding and the + and / of ordinary base64: `ab-_` passes, `ab==` throws.
  if (!/^[\w-]+$/.test(text)) throw new Failure('服务端凭据选项格式无效')
  return base64UrlDecode(text)
}

const encode = (bytes: ArrayBuffer) => base64UrlEncode(new Uint8Array(bytes))
