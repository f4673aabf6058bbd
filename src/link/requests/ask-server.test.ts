/*
 * Checks that a request over a silent line ends with a readable sentence once its time limit
 * fires.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { sentenceOf } from '@/base/failure'
import { askServer, get } from './ask-server'

/** A line over which nothing ever comes. */
const deadLine = (_path: string, { signal }: RequestInit) =>
  new Promise<Response>((_resolve, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))

test('whoever asks over a dead line reads so after a while', async () => {
  const limit = new AbortController()
  // Must be in place before askServer is called, which creates its default signal at that moment.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal)
  onTestFinished(() => timeout.mockRestore())
  const asked = askServer(deadLine, get('/api/books/home/members'), '获取账本成员失败').catch(sentenceOf)
  // The name matters: an AbortError would be passed on unchanged.
  limit.abort(new DOMException('signal timed out', 'TimeoutError'))
  expect(await asked).toBe('网络连接异常，请检查网络设置或稍后重试')
})
