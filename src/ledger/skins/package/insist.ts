import { Failure } from '@/base/failure'

/** A package that breaks one rule is refused whole, with the sentence that belongs to the rule. */
export function insist(isInOrder: boolean, otherwise: string): asserts isInOrder {
  if (!isInOrder) throw new Failure(otherwise)
}
