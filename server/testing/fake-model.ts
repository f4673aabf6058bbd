import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/** What a model does when it is asked once. */
export type Turn =
  | { says: string }
  | { calls: [name: string, wishes: object | string][] }
  | { answers: number }
  | { breaksOff: string }
  | { stalls: true }
  | { babbles: string }

/** The other form: blocks, all of them at once. */
function answerWithBlocks(turn: Turn, response: ServerResponse) {
  if ('babbles' in turn) return response.end(turn.babbles)
  if ('breaksOff' in turn) return response.write('{"content":[', () => response.destroy())
  const calls = 'calls' in turn ? turn.calls : []
  const content = [
    ...('says' in turn ? [{ type: 'text', text: turn.says }] : []),
    ...calls.map(([name, input], index) => ({ type: 'tool_use', id: `use-${index}`, name, input })),
  ]
  return response.end(JSON.stringify({ content, usage: { input_tokens: 1000, output_tokens: 100 } }))
}

/** A small service like those that models answer through. It does one thing after the other, and keeps what it was asked. */
export async function startFakeModel() {
  const turns: Turn[] = []
  const requests: { url?: string; headers: Record<string, unknown>; body: any }[] = []

  const server = createServer(async (request, response) => {
    let text = ''
    for await (const part of request) text += part
    requests.push({ url: request.url, headers: request.headers, body: JSON.parse(text) })
    const turn = turns.shift() ?? { answers: 500 }
    if ('stalls' in turn) return
    if ('answers' in turn) return void response.writeHead(turn.answers).end('{"error":"Not today."}')
    if (request.url?.endsWith('/messages')) return void answerWithBlocks(turn, response)

    response.writeHead(200, { 'content-type': 'text/event-stream' })
    const send = (data: object) => response.write(`data: ${JSON.stringify(data)}\n\n`)
    const tell = (delta: object, finish_reason: string | null = null) =>
      send({ choices: [{ index: 0, delta, finish_reason }] })
    if ('babbles' in turn) return void response.end(turn.babbles)

    const words = 'says' in turn ? turn.says : 'breaksOff' in turn ? turn.breaksOff : ''
    for (const content of words.match(/.{1,4}/gsu) ?? []) {
      tell({ content })
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
    if ('breaksOff' in turn) return void response.destroy()
    if ('calls' in turn) {
      for (const [index, [name, wishes]] of turn.calls.entries()) {
        const told = typeof wishes === 'string' ? wishes : JSON.stringify(wishes)
        tell({
          tool_calls: [{ index, id: `${requests.length}-${index}`, function: { name, arguments: '' } }],
        })
        for (const part of told.match(/.{1,7}/gsu) ?? []) {
          tell({ tool_calls: [{ index, function: { arguments: part } }] })
        }
      }
    }
    tell({}, 'calls' in turn ? 'tool_calls' : 'stop')
    send({ choices: [], usage: { prompt_tokens: 1000, completion_tokens: 100 } })
    response.end('data: [DONE]\n\n')
  })

  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    requests,
    /** Does this next, and forgets what it has not done yet. */
    next: (...planned: Turn[]) => void turns.splice(0, turns.length, ...planned),
    hangUp: () => server.closeAllConnections(),
    stop() {
      server.closeAllConnections()
      server.close()
    },
  }
}
