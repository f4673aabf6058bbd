import type { Device, Page } from './device'
import type { Reply, Request, Server } from './server'
import type { World } from './world'

type Fate = 'answered' | 'lost' | 'unheard' | 'repeated' | 'late' | 'busy'

const FATES: [weight: number, Fate][] = [
  [70, 'answered'],
  // It never arrives.
  [6, 'lost'],
  // The server does what was asked, and the device never hears of it.
  [12, 'unheard'],
  // Something on the way sends it again, perhaps much later.
  [8, 'repeated'],
  // It takes longer than anybody waits for it.
  [4, 'late'],
  // Something on the way answers that it is overloaded.
  [3, 'busy'],
]

/** Sees every request that reaches the server, and has it answered. There is no answer when the server is killed over it. */
export type Witness = (
  device: Device,
  request: Request,
  answer: () => Promise<Reply | undefined>,
) => Promise<Reply | undefined>

/** The line between the devices and the server. A bad one does to each request what chance wants. */
export function openLine({ clock, chance, during, inOneGo }: World, server: Server, witness: Witness) {
  const line = { isBad: false, send }

  /** For the model each push is one deed, as it is on the server unless it is long. */
  const answer = (request: Request) =>
    request.path.startsWith('/api/sync/batch-push')
      ? inOneGo(() => server.answer(request))
      : server.answer(request)

  const deliver = (device: Device, request: Request) =>
    during(witness(device, request, () => answer(request)))

  const repeat = (device: Device, request: Request) => server.isRunning() && deliver(device, request)

  function send(page: Page, address: string, options: RequestInit): Promise<Response> {
    const { device, later } = page
    const { method = 'GET', headers, body, signal } = options
    const { pathname, search } = new URL(address, 'http://server')
    const request: Request = {
      method,
      // Short pages: there are many, and the line can break between any two of them.
      path: pathname + search.replace('limit=500', 'limit=25'),
      headers: Object.fromEntries(new Headers(headers)),
      body: body as string | FormData | undefined,
    }
    const fate = line.isBad ? chance.weigh(FATES) : 'answered'
    const delay = () => (fate === 'late' ? chance.between(20_000, 50_000) : chance.between(10, 400))

    return new Promise((resolve, reject) => {
      const breakOff = () => reject(new TypeError('Failed to fetch'))
      // Sometimes the device notices that the line is dead, sometimes it waits for an answer.
      const fallSilent = () => void (chance.happens(0.7) && later(breakOff))
      signal?.addEventListener('abort', () => reject(signal.reason))
      if (!device.isOnline) return breakOff()

      clock.setTimer(async () => {
        if (fate === 'lost' || !device.isOnline || !server.isRunning()) return fallSilent()
        if (fate === 'busy') return later(() => resolve(new Response('', { status: 503 })))
        const reply = await deliver(device, request)
        if (!reply) return fallSilent()
        if (fate === 'repeated' && mayComeTwice(request))
          clock.setTimer(() => repeat(device, request), chance.between(0, 120_000))
        later(
          () => (fate === 'unheard' || !device.isOnline ? fallSilent() : resolve(responseOf(reply))),
          delay(),
        )
      }, delay())
    })
  }
  return line
}

/** Nothing on the way repeats what would then be done twice. */
const mayComeTwice = ({ method, path, headers }: Request) =>
  method !== 'POST' || path.startsWith('/api/sync/') || 'idempotency-key' in headers

/** What a browser makes of a reply, except that reading it takes no time. */
function responseOf(reply: Reply): Response {
  const { status, headers, body } = reply
  const response = {
    ok: status >= 200 && status < 300,
    status,
    headers: new Headers(headers),
    text: async () => body,
    json: async () => JSON.parse(body),
    clone: () => responseOf(reply),
  }
  return response as unknown as Response
}
