/** A model did not do what it was asked for. Of which kind that was, operators see beside the call. */
export class ModelFailure extends Error {
  constructor(readonly family: string) {
    super(`The model has failed: ${family}`)
  }
}

/** Where the rules help out, operators still hear why. */
export function reportFailure(error: unknown): undefined {
  if (error instanceof ModelFailure) console.warn(error.message)
  else console.error('A model could not be answered:', error)
}

const FAMILIES: Record<string, string> = { TimeoutError: 'TIMEOUT', AbortError: 'CANCELLED' }

/** Of other errors nothing is told on: an address may hold a password. */
export function asModelFailure(error: unknown): ModelFailure {
  if (error instanceof ModelFailure) return error
  const name = error instanceof Error ? error.name : ''
  return new ModelFailure(FAMILIES[name] ?? 'NETWORK')
}
