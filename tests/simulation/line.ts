import type { Browser, Device } from './browser'
import type { Reply, Request, Server } from './server'
import type { World } from './world'

/** What becomes of a request. */
const FATES = {
  answered: 70,
  /** It never arrives. */
  lost: 6,
  /** The server does what was asked, and the device never hears of it. */
  unheard: 12,
  /** Something on the way sends it once more, perhaps much later. */
  repeated: 8,
  /** It takes longer than anyone waits for it. */
  late: 4,
}

/** Sees every request that reaches the server, with the answer. */
export type Witness = (device: Device, request: Request, reply: Reply) => void

/** The line between the devices and the server, which is as bad as the seed wants it. */
export function openLine({ clock, chance }: World, server: Server, witness: Witness) {
  const line = { isBad: false, send }

  async function deliver(browser: Browser, request: Request): Promise<Response> {
    const reply = await server.answer(request)
    witness(browser.device, request, reply)
    return responseOf(reply)
  }

  function send(browser: Browser, address: string, options: RequestInit): Promise<Response> {
    const { device } = browser
    const request: Request = {
      method: options.method ?? 'GET',
      // Short pages, so that there are many to be cut off between.
      path: address.replace('limit=500', 'limit=25'),
      headers: Object.fromEntries(new Headers(options.headers)),
      body: options.body as string | undefined,
    }
    const fate = line.isBad ? chance.weigh(FATES) : 'answered'
    const travel = () => (fate === 'late' ? chance.between(20_000, 50_000) : chance.between(10, 400))

    return new Promise((resolve, reject) => {
      // Sometimes the device notices that the line is dead, sometimes nothing more is heard.
      const breakOff = () =>
        void (chance.happens(0.7) && browser.later(() => reject(new TypeError('Failed to fetch'))))
      options.signal?.addEventListener('abort', () => reject(options.signal!.reason))
      if (!device.isOnline) return reject(new TypeError('Failed to fetch'))

      clock.setTimer(async () => {
        if (fate === 'lost' || !device.isOnline) return breakOff()
        const reply = await deliver(browser, request)
        if (fate === 'repeated') clock.setTimer(() => deliver(browser, request), chance.between(0, 120_000))
        browser.later(() => (fate === 'unheard' || !device.isOnline ? breakOff() : resolve(reply)), travel())
      }, travel())
    })
  }
  return line
}

/** As a browser gives it, except that the body needs no time of its own. */
function responseOf(reply: Reply): Response {
  const { status, headers, body } = reply
  const response = {
    ok: status >= 200 && status < 300,
    status,
    headers: new Headers(headers),
    json: async () => JSON.parse(body),
    clone: () => responseOf(reply),
  }
  return response as unknown as Response
}
