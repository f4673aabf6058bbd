import { once } from 'node:events'
import type { Socket } from 'node:net'
import type { App } from './serve'

const USUAL = 2 * 60_000

/** Few browsers send a request before they have the answer to the last one, and none sends many. */
const MOST_AHEAD = 20

/**
 * Nobody may take for ever to say what they want. The server has a limit of its own, but one for all: a large file takes
 * long over a slow line.
 */
export function endSlowRequests(app: App) {
  answerInOrder(app)
  app.addHook('onRequest', async ({ raw, routeOptions: { config } }) => {
    const patience = config.form?.patience ?? USUAL
    const end = setTimeout(() => raw.complete || raw.destroy(), patience).unref()
    raw.once('close', () => clearTimeout(end))
  })
}

/**
 * Begins a request only when the one before it on the same line is answered: of those that were begun earlier, Node would
 * not tell that their sender has gone.
 */
function answerInOrder(app: App) {
  const waiting = new WeakMap<Socket, number>()
  app.addHook('onRequest', async ({ socket }, { raw }) => {
    if (raw.socket) return
    const count = (waiting.get(socket) ?? 0) + 1
    waiting.set(socket, count)
    if (count > MOST_AHEAD) socket.destroy()
    await once(raw, 'socket')
    waiting.set(socket, waiting.get(socket)! - 1)
  })
}
