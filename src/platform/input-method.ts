const PROCESSED = 229

/**
 * Enter and Escape also end what an input method composes, such as a Chinese word: then they mean that word alone. Safari
 * tells so of the key that ends it only by its old code.
 */
export const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent) =>
  isComposing || keyCode === PROCESSED
