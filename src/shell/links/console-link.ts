import { isNativeShell, WEB_ENTRY_ID } from '@/platform/run-mode'

/** Where a link to the operators' console leads: to its own page, with all that the link says. */
export function consoleAddress(fragment: string, asked: URLSearchParams): string | undefined {
  const isAsked = /^#\/?backyard([?/]|$)/.test(fragment) || asked.get('modal') === 'backyard'
  return isAsked && !WEB_ENTRY_ID && !isNativeShell() ? `/admin-console/${fragment}` : undefined
}

export function followConsoleLink(asked = new URLSearchParams()) {
  const address = consoleAddress(location.hash, asked)
  if (address) location.replace(address)
}
