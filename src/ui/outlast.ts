import { captureOwner } from '@/storage/identity'

const kept = new Map<string, { owner: string; state: object }>()

/**
 * Keeps what must outlast its screen: whoever asks first begins it, and later ones find it as it was left. It is for one
 * person and one book; for others it begins anew.
 *
 *   const filters = outlast('search', () => reactive({ text: '', month: '' }))
 */
export function outlast<State extends object>(name: string, begin: () => State): State {
  const owner = JSON.stringify(captureOwner())
  if (kept.get(name)?.owner !== owner) kept.set(name, { owner, state: begin() })
  return kept.get(name)!.state as State
}
