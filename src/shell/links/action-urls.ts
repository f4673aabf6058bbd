import { openScreen } from './linked-screens'

/** Follows the link of a notice or of the shell, to a screen of ours or to an address outside. */
export function openActionUrl(url: string) {
  const link = url.trim()
  if (/^https?:\/\//i.test(link)) {
    window.open(link, '_blank', 'noopener,noreferrer')
    return
  }
  const [target = '', ...query] = link.split('?')
  const details = new URLSearchParams(query.join('?'))
  const named = ['modal', 'action', 'view'].map((parameter) => details.get(parameter))
  for (const name of [/^coinquill:\/\/(.+)$/.exec(target)?.[1], ...named]) {
    if (openScreen(name, details)) return
  }
}
