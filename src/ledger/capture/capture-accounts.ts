/*
 * Works out which account a payment came from, by the capture's own hint or, where that names none
 * in particular, by other captures of the same payment. The lookup is bound to one set of
 * candidates and accounts; the first question about a capture gathers its peers and resolves their
 * accounts, and later ones get the stored answer. The linking code weighs these answers when it
 * decides whether two notices tell of one payment.
 */
import { matchAccountStrict, matchDebitCardByTail } from '../matching/match-account'
import type { AccountRow } from '../types'
import type { AutomationCapture } from './capture'
import { captureProvider, hasSpecificAccountHint, REFERENCES } from './evidence'
import { isBankApp } from './payment-apps'
import { isSameCaptureAmount, isTimeNear } from './same-payment'

/** What the notices that name the same number say together. */
export interface PeerFindings {
  /** The captures of the group, this one included. */
  peers: AutomationCapture[]
  /** Where the money came from. */
  account?: AccountRow
  /** They name different accounts. */
  isAmbiguous?: boolean
}

export type AskPeers = (capture: AutomationCapture) => PeerFindings

/** Asks each capture's peers once. */
export function peersAmong(candidates: AutomationCapture[], accounts: AccountRow[]): AskPeers {
  // Keyed by the object itself, so a changed copy of a capture is worked out afresh.
  const findings = new Map<AutomationCapture, PeerFindings>()
  return (capture) => {
    if (!findings.has(capture)) findings.set(capture, askPeers(capture, candidates, accounts))
    return findings.get(capture)!
  }
}

function askPeers(capture: AutomationCapture, candidates: AutomationCapture[], accounts: AccountRow[]) {
  const peers = candidates.filter((other) => other === capture || isPeer(capture, other))
  const own = resolveCaptureAccount(capture, accounts)
  if (capture.state === 'COMMITTED') return { peers, account: own }
  // The set compares objects: one account counts once only while the lookups return the same row
  // and not copies of it.
  const named = new Set(peers.flatMap((peer) => resolveCaptureAccount(peer, accounts) ?? []))
  if (named.size > 1) return { peers, isAmbiguous: true }
  const [shared] = named
  // A specific hint that leads to no account stays without one; a peer's account is lent only to a
  // vague hint.
  return { peers, account: hasSpecificAccountHint(capture) ? own : shared }
}

/**
 * The first check of the field keeps two captures that both lack a reference from matching on
 * that.
 */
const isPeer = (one: AutomationCapture, other: AutomationCapture) =>
  REFERENCES.some((field) => one[field] && one[field] === other[field]) &&
  captureProvider(one) === captureProvider(other) &&
  isTimeNear(one, other) &&
  isSameCaptureAmount(one, other)

/** The account that a capture names for certain. */
export function resolveCaptureAccount(
  capture: AutomationCapture,
  accounts: AccountRow[],
): AccountRow | undefined {
  const { resolved_account_id: resolved, source_package, account_hint: hint } = capture
  // An id that is no longer among the accounts gives undefined, and the hint isn't tried instead.
  if (resolved) return accounts.find(({ id }) => id === resolved)
  if (isBankApp(source_package)) return matchDebitCardByTail(hint, accounts)

  const number = /\d{4,}/.exec(hint)?.[0]
  if (!number && !/微信零钱|零钱通|支付宝余额|余额宝|花呗/.test(hint)) return undefined
  const account = matchAccountStrict(hint, accounts)
  const card = account?.card_number?.replace(/\D/g, '') ?? ''
  // A hint with 1234 and a matched card ending in 5678 give no account. A stored number of fewer
  // than four digits can't contradict the hint.
  const isOtherCard = number && card.length >= 4 && !card.endsWith(number.slice(-4))
  return isOtherCard ? undefined : account
}
