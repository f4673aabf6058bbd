import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { saveOperator } from '../../server/console/operators'
import { openDatabase, type Database } from '../../server/database/database'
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
  let folder = createFolder()
  let statementsLeft = Infinity
  let tellErased: (() => void) | undefined
  const killed: { folder: string; end: () => Promise<void> }[] = []
  let running: ReturnType<typeof run> | undefined = run()

  function run() {
    const database = openDatabase(folder)
    // The power does not fail here, so nothing need wait for the disk.
    database.run('PRAGMA synchronous = OFF')
    const write: Database['run'] = (query, ...values) => {
      database.run(query, ...values)
      statementsLeft -= 1
      if (!statementsLeft) kill()
    }
    const eraseDeleted = () => {
      database.eraseDeleted()
      tellErased?.()
    }
    const app = createApp({ ...database, run: write, eraseDeleted }, folder)
    const end = async () => {
      await app.close()
      database.close()
    }
    return { database, app, end }
  }

  async function stop() {
    await running?.end()
    running = undefined
  }

  /** The next server finds the files as they are at this moment. Whatever this one is still doing comes to nothing. */
  function kill() {
    if (!running) return
    const remains = createFolder()
    cpSync(folder, remains, { recursive: true })
    killed.push({ folder, end: running.end })
    folder = remains
    running = undefined
  }

  async function clearAway() {
    for (const server of killed.splice(0)) {
      await server.end()
      rmSync(server.folder, { recursive: true })
    }
  }

  async function start() {
    await clearAway()
    statementsLeft = Infinity
    running ??= run()
  }

  /** As people make a backup: they stop the server, copy its folder and start it again. */
  async function copy(): Promise<string> {
    await stop()
    const backup = createFolder()
    cpSync(folder, backup, { recursive: true })
    await start()
    return backup
  }

  async function goBackTo(backup: string) {
    await stop()
    rmSync(folder, { recursive: true })
    folder = backup
    await start()
  }

  /** Nothing when the server was killed over it. */
  async function answer({ method, path, headers, body }: Request): Promise<Reply | undefined> {
    if (!running) throw new Error('The server is down.')
    const asked = running
    const { app } = asked
    const sent = body instanceof FormData ? await pack(body) : { payload: body, headers: {} }
    const reply = await app.inject({
      method: method as 'GET',
      url: path,
      ...sent,
      headers: { ...headers, ...sent.headers },
    })
    // As at the end of one from the network. Until then the server keeps a timer for it, and with that all that it knows.
    reply.raw.req.emit('close')
    if (asked !== running) return undefined
    return { status: reply.statusCode, headers: reply.headers as Record<string, string>, body: reply.body }
  }

  return {
    answer,
    /** Without the password, which takes long on purpose. */
    signIn: (userId: string) => openLogin(running!.database, userId),
    makeOperator: (name: string, password: string) => saveOperator(running!.database, name, password),
    /** When the server has next done away with all that was deleted. */
    erased: () => new Promise<void>((resolve) => void (tellErased = resolve)),
    isRunning: () => running !== undefined,
    /** Past everything that the server would say about it. */
    write: (query: string, ...values: (string | number)[]) => running!.database.run(query, ...values),
    read: <Row>(query: string, ...values: (string | number)[]) =>
      running!.database.get<Row>(query, ...values),
    list: <Row>(query: string, ...values: (string | number)[]) =>
      running!.database.all<Row>(query, ...values),
    start,
    stop,
    kill,
    copy,
    goBackTo,
    /** In the middle of what it writes. */
    killAfter: (statements: number) => void (statementsLeft = statements),
    async remove() {
      await stop()
      await clearAway()
      rmSync(folder, { recursive: true })
    },
  }
}

const createFolder = () => mkdtempSync(join(tmpdir(), 'simulation-'))

async function pack(form: FormData) {
  const packed = new Response(form)
  const headers = { 'content-type': packed.headers.get('content-type')! }
  return { payload: Buffer.from(await packed.arrayBuffer()), headers }
}
