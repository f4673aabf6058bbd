import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { FastifyInstance } from 'fastify'

/** Creates an application and lists all routes that it registers, such as `GET /api/books`. */
export async function createWithRoutes(create: () => FastifyInstance) {
  const routes: string[] = []
  // An application announces itself before it gets its first route; afterwards a hook would miss some.
  const listen = (message: unknown) => {
    const { fastify } = message as { fastify: FastifyInstance }
    fastify.addHook('onRoute', ({ method, url }) => {
      for (const each of [method].flat()) if (each !== 'HEAD') routes.push(`${each} ${url}`)
    })
  }
  subscribe('fastify.initialization', listen)
  const app = create()
  unsubscribe('fastify.initialization', listen)
  await app.ready()
  return { app, routes }
}
