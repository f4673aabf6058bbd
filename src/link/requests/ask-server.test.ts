import { afterEach, expect, test, vi } from 'vitest'
import { sentenceOf } from '@/ledger/failure'
import { askServer, get, patiently } from './ask-server'

afterEach(() => vi.restoreAllMocks())

const deadLine = (_: string, { signal }: RequestInit) =>
  new Promise<Response>((_resolve, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))

test('whoever asks over a dead line reads so after a while', async () => {
  const clock = new AbortController()
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(clock.signal)
  const asked = askServer(deadLine, get('/api/books/home/members'), '获取账本成员失败').catch(sentenceOf)
  clock.abort(new DOMException('signal timed out', 'TimeoutError'))
  expect(await asked).toBe('网络连接异常，请检查网络设置或稍后重试')

  patiently(get('/api/transactions/restore-all'))
  const [[shortest], [longest]] = timeout.mock.calls as [[number], [number]]
  expect(shortest).toBeLessThan(longest)
})
