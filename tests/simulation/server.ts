import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openDatabase } from '../../server/database/database'
import { openLogin } from '../../server/people/logins'
import { createApp } from '../../server/server'

export interface Request {
  method: string
  path: string
  headers: Record<string, string>
  body?: string | FormData
}

export interface Reply {
  status: number
  headers: Record<string, string>
  body: string
}

export type Server = ReturnType<typeof openServer>

/** The household's server on an empty folder. It hears requests without a network: the simulation has its own. */
export function openServer() {
  const folder = mkdtempSync(join(tmpdir(), 'simulation-'))
  let running: ReturnType<typeof run> | undefined = run()

  function run() {
    const database = openDatabase(folder)
    // The power does not fail here, so nothing need wait for the disk.
    database.run('PRAGMA synchronous = OFF')
    return { database, app: createApp(database, folder) }
  }

  async function stop() {
    await running?.app.close()
    running?.database.close()
    running = undefined
  }

  const start = () => void (running ??= run())

  async function answer({ method, path, headers, body }: Request): Promise<Reply> {
    if (!running) throw new Error('The server is down.')
    const { app } = running
    const sent = body instanceof FormData ? await pack(body) : { payload: body, headers: {} }
    const reply = await app.inject({
      method: method as 'GET',
      url: path,
      ...sent,
      headers: { ...headers, ...sent.headers },
    })
    return { status: reply.statusCode, headers: reply.headers as Record<string, string>, body: reply.body }
  }

  return {
    answer,
    /** Without the password, which takes long on purpose. */
    signIn: (userId: string) => openLogin(running!.database, userId),
    isRunning: () => running !== undefined,
    start,
    stop,
    async remove() {
      await stop()
      rmSync(folder, { recursive: true })
    },
  }
}

async function pack(form: FormData) {
  const packed = new Response(form)
  const headers = { 'content-type': packed.headers.get('content-type')! }
  return { payload: Buffer.from(await packed.arrayBuffer()), headers }
}
