import { once } from 'node:events'
import { connect, createServer, type AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { pause } from './in-turns'

test('a pause in long work is long enough for all who call, also on a busy computer', async () => {
  let heard = 0
  const server = createServer((socket) => {
    const begun = performance.now()
    while (performance.now() - begun < 2);
    heard += 1
    socket.destroy()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  for (let caller = 0; caller < 30; caller += 1) connect(port, '127.0.0.1').on('error', () => {})

  await pause()
  expect(heard).toBe(30)
})
