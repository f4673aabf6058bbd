/** A request that is not granted. The message is shown to the person as it stands. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** Applies a rule of the ledger to what was asked. The rule's plain error becomes the answer. */
export function obey<T>(rule: () => T): T {
  try {
    return rule()
  } catch (error) {
    throw new Refusal(422, (error as Error).message)
  }
}
