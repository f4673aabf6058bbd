import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

/** What becomes of a request: an answer as JSON, a bare status, none, half of one, or one that is no HTTP. */
type Manner = object | number | 'stalls' | 'hangs up' | 'breaks off' | 'babbles'

/** A small service such as a family names to the server. It keeps what it was asked. */
export async function startFakeService() {
  const requests: { query: Record<string, string>; body?: any }[] = []
  let manner: Manner = 200

  const server = createServer(async (request, response) => {
    let text = ''
    for await (const part of request) text += part
    const { searchParams } = new URL(request.url!, 'http://here')
    requests.push({ query: Object.fromEntries(searchParams), body: text ? JSON.parse(text) : undefined })
    if (typeof manner === 'number') response.writeHead(manner, { location: '/' }).end('<p>Whatever.</p>')
    if (typeof manner === 'object') response.end(JSON.stringify(manner))
    if (manner === 'hangs up') response.destroy()
    if (manner === 'breaks off') response.write('[{', () => response.destroy())
    if (manner === 'babbles') response.socket!.end('Hello?\r\n\r\n')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/ask`,
    requests,
    behave: (next: Manner) => void (manner = next),
    stop() {
      server.closeAllConnections()
      server.close()
    },
  }
}
