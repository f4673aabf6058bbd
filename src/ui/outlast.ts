import { effectScope, type EffectScope } from 'vue'
import { captureOwner } from '@/storage/identity'

const kept = new Map<string, { owner: string; scope: EffectScope; state: object }>()

/**
 * Keeps what must outlast its screen: whoever asks first begins it, and later ones find it as it was left. It is for one
 * person and one book; for others it begins anew.
 *
 *   const filters = outlast('search', () => reactive({ text: '', month: '' }))
 */
export function outlast<State extends object>(name: string, begin: () => State): State {
  const owner = JSON.stringify(captureOwner())
  if (kept.get(name)?.owner !== owner) {
    forget(name)
    // What it watches outlasts the screen, too.
    const scope = effectScope(true)
    kept.set(name, { owner, scope, state: scope.run(begin)! })
  }
  return kept.get(name)!.state as State
}

/** For whoever knows that it is over: the next one begins anew. */
export function forget(name: string) {
  kept.get(name)?.scope.stop()
  kept.delete(name)
}
