import { Type } from 'typebox'
import type { Household } from '../household'
import { networkOf } from '../requests/networks'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { endPass, givePass, hasPass } from './passes'

const ENTRANCE = '/entrance-secret-key'

/** The way into the console: a link with a token gives the browser a pass, and with it the page opens. */
export function entranceRoutes(app: App, { database, trials }: Household) {
  // Two pages, which people open: nothing else is answered without `serve`.
  app.route({
    method: 'GET',
    url: ENTRANCE,
    handler: (_, reply) => reply.header('cache-control', 'no-store').sendFile('admin-entrance.html'),
  })

  // Whoever has no pass any more must not get the page from the browser's memory.
  app.route({
    method: 'GET',
    url: '/admin-console/',
    handler(request, reply) {
      reply.header('cache-control', 'no-store')
      return hasPass(database, request) ? reply.sendFile('index.html') : reply.redirect(ENTRANCE)
    },
  })

  serve(app, 'POST /entrance-secret-key', { takes: Type.String() }, async ({ body, ip, protocol }, reply) => {
    let pass: string | undefined
    const open = async () => Boolean((pass = givePass(database, body.trim())))
    if (!(await trials.attempt({ entrance: networkOf(ip) }, open, '尝试')) || !pass) {
      throw new Refusal(403, '入口令牌无效，请核对后重试')
    }
    reply.header('set-cookie', protocol === 'https' ? `${pass}; Secure` : pass)
    return reply.code(204).send()
  })

  serve(app, 'POST /admin-console/exit', {}, (request) => {
    endPass(database, request)
    return { status: 'ok' }
  })
}
