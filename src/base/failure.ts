/** What could not be done, in words for the person. Any other error is a fault of ours, or the browser's. */
export class Failure extends Error {
  /** Where callers tell cases apart. */
  readonly code?: string

  constructor(sentence: string, { code, ...options }: ErrorOptions & { code?: string } = {}) {
    super(sentence, options)
    this.code = code
  }
}

/** Which case a failure is, where callers tell them apart. */
export const codeOf = (error: unknown) => (error instanceof Failure ? error.code : undefined)

/**
 * What the person reads about an error. Words that were not written for them go to the log, and `otherwise`, which says
 * what has failed, stands in.
 */
export function sentenceOf(error: unknown, otherwise?: string): string {
  if (error instanceof Failure) return error.message || friendlyErrorText(otherwise)
  const words = error instanceof Error ? error.message : ''
  if (tellsOfBrokenLine(words)) return friendlyErrorText(words)
  console.error(error)
  return friendlyErrorText(otherwise)
}

/** The same about something that may be refused. Nothing when it can be done. */
export function whyNot(attempt: () => unknown): string | undefined {
  try {
    attempt()
    return undefined
  } catch (error) {
    return sentenceOf(error)
  }
}

export const LINE_BROKEN = '网络连接异常，请检查网络设置或稍后重试'

/** Puts into Chinese what browsers say when a request did not get through. */
export function friendlyErrorText(text?: string | null): string {
  if (!text) return '网络或服务异常，请稍后重试'
  return tellsOfBrokenLine(text) ? LINE_BROKEN : text
}

const tellsOfBrokenLine = (text: string) =>
  /^fetch failed$|failed to fetch|networkerror|load failed|timed out|net::err/i.test(text)
