const DOUBLE_TAP_MS = 400

/** Waits as long as a second tap may follow the first: a deed that is done at once would hear it as a new one. */
export const secondTapIsOver = () => new Promise((resolve) => setTimeout(resolve, DOUBLE_TAP_MS))
