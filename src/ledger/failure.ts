/** What could not be done, in words for the person. Any other error is a fault of ours, or the browser's. */
export class Failure extends Error {
  /** Where callers tell cases apart. */
  readonly code?: string

  constructor(sentence: string, { code, ...options }: ErrorOptions & { code?: string } = {}) {
    super(sentence, options)
    this.code = code
  }
}

const OFFLINE = '网络连接异常，请检查网络设置或稍后重试'
const GENERAL = '网络或服务异常，请稍后重试'

/**
 * What the person reads about an error. Words that were not written for them go to the log, and `otherwise`, which says
 * what has failed, stands in.
 */
export function sentenceOf(error: unknown, otherwise = GENERAL): string {
  if (error instanceof Failure) return error.message || otherwise
  if (isBrokenLine(error)) return OFFLINE
  console.error(error)
  return otherwise
}

/** The browser's own errors for a request that never arrived, and for one that was not answered in time. */
export const isBrokenLine = (error: unknown) =>
  error instanceof Error &&
  (error.name === 'TimeoutError' ||
    /fetch failed|failed to fetch|networkerror|load failed|net::err/i.test(error.message))
