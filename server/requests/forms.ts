import type { FastifyRequest } from 'fastify'
import type { App } from './serve'

/** Lets the routes of `scope` receive forms with files; a body that is none arrives as null. */
export function acceptForms(scope: App, bodyLimit: number) {
  scope.addContentTypeParser(
    'multipart/form-data',
    { parseAs: 'buffer', bodyLimit },
    (request: FastifyRequest, body: Buffer<ArrayBuffer>) => {
      const headers = { 'content-type': request.headers['content-type']! }
      return new Response(body, { headers }).formData().catch(() => null)
    },
  )
}
