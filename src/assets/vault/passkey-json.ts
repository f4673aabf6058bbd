import { Failure } from '@/base/failure'
import type { PasskeyAssertion, PasskeyRegistration } from '@/protocol/vault'

// The server speaks JSON of passkeys, the browser bytes.

export function decodePasskeyCreationOptions(
  options: PublicKeyCredentialCreationOptionsJSON,
): PublicKeyCredentialCreationOptions {
  const { user, challenge, excludeCredentials } = options
  if (typeof user?.name !== 'string' || typeof user.displayName !== 'string') {
    throw new Failure('服务端用户凭据选项无效')
  }
  return {
    ...(options as object as PublicKeyCredentialCreationOptions),
    challenge: base64UrlToBytes(challenge),
    user: { ...user, id: base64UrlToBytes(user.id) },
    excludeCredentials: decodeList(excludeCredentials),
  }
}

export function decodePasskeyRequestOptions(
  options: PublicKeyCredentialRequestOptionsJSON,
): PublicKeyCredentialRequestOptions {
  return {
    ...(options as object as PublicKeyCredentialRequestOptions),
    challenge: base64UrlToBytes(options.challenge),
    allowCredentials: decodeList(options.allowCredentials),
  }
}

export function encodeNewPasskey(credential: PublicKeyCredential): PasskeyRegistration['credential'] {
  const response = credential.response as AuthenticatorAttestationResponse
  return {
    ...encodeCommon(credential),
    response: {
      clientDataJSON: bytesToBase64Url(response.clientDataJSON),
      attestationObject: bytesToBase64Url(response.attestationObject),
      transports: response.getTransports?.() ?? [],
    },
  }
}

export function encodeAssertion(credential: PublicKeyCredential): PasskeyAssertion['credential'] {
  const response = credential.response as AuthenticatorAssertionResponse
  return {
    ...encodeCommon(credential),
    response: {
      clientDataJSON: bytesToBase64Url(response.clientDataJSON),
      authenticatorData: bytesToBase64Url(response.authenticatorData),
      signature: bytesToBase64Url(response.signature),
      userHandle: response.userHandle && bytesToBase64Url(response.userHandle),
    },
  }
}

const encodeCommon = (credential: PublicKeyCredential) => ({
  id: credential.id,
  rawId: bytesToBase64Url(credential.rawId),
  type: 'public-key' as const,
  authenticatorAttachment: credential.authenticatorAttachment,
  clientExtensionResults: credential.getClientExtensionResults(),
})

const decodeList = (list?: PublicKeyCredentialDescriptorJSON[]) =>
  (Array.isArray(list) ? list : []).map((entry) => ({
    ...(entry as object as PublicKeyCredentialDescriptor),
    id: base64UrlToBytes(entry.id),
  }))

export function base64UrlToBytes(text: string): Uint8Array<ArrayBuffer> {
  if (!/^[\w-]+$/.test(text)) throw new Failure('服务端凭据选项格式无效')
  const padded = text.padEnd(Math.ceil(text.length / 4) * 4, '=')
  const binary = atob(padded.replaceAll('-', '+').replaceAll('_', '/'))
  return Uint8Array.from(binary, (character) => character.charCodeAt(0))
}

export function bytesToBase64Url(bytes: ArrayBuffer): string {
  const binary = Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join('')
  return btoa(binary).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}
