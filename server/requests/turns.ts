import { finished, Readable } from 'node:stream'
import type { FastifyRequest } from 'fastify'
import { createTurns, pause } from './in-turns'
import type { App } from './serve'

/** Whoever takes nothing of an answer for so long has gone. */
const PATIENCE = 15_000

/**
 * Answers the requests of one person one after the other, each once the answer before it has left: however many they send,
 * others wait for one of them at most, and one answer lies in the memory. What they ask doesn't wait for what they change.
 */
export function takeTurns(scope: App) {
  const inTurn = createTurns()
  const endings = new WeakMap<FastifyRequest, () => void>()

  scope.addHook('preValidation', (request, { raw }) => {
    const { user, method } = request
    return new Promise<void>((begin) => {
      let waits = false
      void inTurn(`${user.id} ${method}`, async () => {
        if (waits) await pause()
        // Nobody would hear the answer. What was sent comes again.
        if (raw.destroyed) return
        await new Promise<void>((end) => {
          endings.set(request, end)
          begin()
        })
      })
      waits = true
    })
  })

  scope.addHook('onSend', async (request, { raw }, answer) => {
    const end = endings.get(request)
    endings.delete(request)
    // What is read as it leaves fills no memory, and an answer of the assistant may take minutes.
    if (!end || answer instanceof Readable) return end?.()
    raw.setTimeout(PATIENCE, () => raw.destroy())
    finished(raw, end)
  })
}
