import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

interface SmsMessage {
  phone: string
  code: string
  template_type: string
  timestamp: number
}

/** What becomes of the next messages: an answer with a status, none, half of one, or one that is no HTTP. */
type Manner = number | 'stalls' | 'breaks off' | 'babbles'

/** A small service like those that take text messages from the server. It keeps what it got. */
export async function startFakeSms() {
  const messages: SmsMessage[] = []
  let manner: Manner = 200

  const server = createServer(async (request, response) => {
    let text = ''
    for await (const part of request) text += part
    messages.push(JSON.parse(text))
    if (typeof manner === 'number') response.writeHead(manner, { location: '/' }).end('<p>Whatever.</p>')
    if (manner === 'breaks off') response.destroy()
    if (manner === 'babbles') response.socket!.end('Hello?\r\n\r\n')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/sms`,
    messages,
    behave: (next: Manner) => (manner = next),
    stop() {
      server.closeAllConnections()
      server.close()
    },
  }
}
