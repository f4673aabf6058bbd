import { keepInvitation } from '../login/invitation'

const PARAMETERS = [
  'view',
  'modal',
  'sub',
  'account_id',
  'action',
  'type',
  'category',
  'template_id',
  'invite',
  'invite_code',
]

/** What the address asks of the page. It leaves the address at once, so that a reload does not ask for it again. */
export function takeStartParameters(): URLSearchParams {
  const address = new URL(location.href)
  const asked = new URLSearchParams(address.search)
  if (!PARAMETERS.some((name) => asked.has(name))) return asked
  for (const name of PARAMETERS) address.searchParams.delete(name)
  // The way back is counted in the state.
  history.replaceState(history.state, '', address)
  keepInvitation(asked.get('invite') || asked.get('invite_code') || '')
  return asked
}
