import type { Server } from './server'

const NAME = 'guanjia'
const PASSWORD = '桂花载酒-2027'

export type Console = Awaited<ReturnType<typeof openConsole>>

/** An operator at the console of the server, on a line that never fails. */
export async function openConsole(server: Server) {
  const token = await server.makeOperator(NAME, PASSWORD)
  const link = { 'content-type': 'text/plain' }
  const entered = await server.answer({
    method: 'POST',
    path: '/entrance-secret-key',
    headers: link,
    body: token,
  })
  const { id } = server.read<{ id: string }>('SELECT id FROM users WHERE phone = ?', NAME)!
  const headers: Record<string, string> = {
    'content-type': 'application/json',
    cookie: entered!.headers['set-cookie']!.split(';')[0]!,
    authorization: `Bearer ${server.signIn(id)}`,
  }

  async function send(method: string, path: string, body: object = {}) {
    // The server tells on its output, too, what operators do. Here the story does.
    const { write } = process.stdout
    process.stdout.write = () => true
    try {
      return (await server.answer({ method, path, headers, body: JSON.stringify(body) }))!
    } finally {
      process.stdout.write = write
    }
  }

  /** With the password each time: hardly any time passes for the server, and a code serves only once. */
  async function unlock() {
    server.write('DELETE FROM second_factors WHERE user_id = ?', id)
    const { body } = await send('POST', '/api/admin/auth/unlock-privacy', { code: PASSWORD })
    headers['x-admin-privilege-token'] = JSON.parse(body).data.token
  }

  async function ask(method: string, path: string, body?: object, expected = 200) {
    let reply = await send(method, path, body)
    if (reply.status === 423) {
      await unlock()
      reply = await send(method, path, body)
    }
    if (reply.status !== expected) throw new Error(`The console hears ${reply.status}: ${reply.body}`)
  }

  return { ask }
}
