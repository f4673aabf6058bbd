import { finished, Readable } from 'node:stream'
import type { FastifyRequest } from 'fastify'
import { createTurns, pause } from './in-turns'
import type { App } from './serve'

/** As many as a browser sends to one server: no device waits for its own. */
const AT_ONCE = 6

/** Whoever takes nothing of an answer for so long has gone. */
const PATIENCE = 60_000

/**
 * Answers a few requests of one person at a time, the next one once an answer has left: however many they send, others are
 * heard in between, and a few answers lie in the memory. One alone would not do: what takes long, or leaves over a slow line,
 * would hold up all their devices. What they ask doesn't wait for what they change.
 */
export function takeTurns(scope: App) {
  const inTurn = createTurns(AT_ONCE)
  const endings = new WeakMap<FastifyRequest, () => void>()

  // What they send is not read before: it would fill the memory.
  scope.addHook('preParsing', async (request, { raw }) => {
    const { user, method } = request
    await new Promise<void>((begin) => {
      void inTurn(`${user.id} ${method}`, async () => {
        // Nobody would hear the answer. What was sent comes again. Whoever has gone takes no time from the others.
        if (!raw.destroyed) await pause()
        if (raw.destroyed) return
        await new Promise<void>((end) => {
          endings.set(request, end)
          finished(raw, () => end())
          begin()
        })
      })
    })
  })

  scope.addHook('onSend', async (request, { raw }, answer) => {
    // What is read as it leaves fills no memory, and an answer of the assistant may take minutes.
    if (answer instanceof Readable) endings.get(request)?.()
    else raw.setTimeout(PATIENCE, () => raw.destroy())
  })
}
