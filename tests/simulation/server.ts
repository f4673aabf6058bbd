import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openDatabase } from '../../server/database/database'
import { createApp } from '../../server/server'

export interface Request {
  method: string
  path: string
  headers: Record<string, string>
  body?: string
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
  let running = start()

  function start() {
    const database = openDatabase(folder)
    // The power does not fail here, so nothing need wait for the disk.
    database.run('PRAGMA synchronous = OFF')
    return { database, app: createApp(database, folder) }
  }

  async function stop() {
    await running.app.close()
    running.database.close()
  }

  async function answer({ method, path, headers, body }: Request): Promise<Reply> {
    const reply = await running.app.inject({ method: method as 'GET', url: path, headers, payload: body })
    return { status: reply.statusCode, headers: reply.headers as Record<string, string>, body: reply.body }
  }

  return {
    answer,
    async restart() {
      await stop()
      running = start()
    },
    async remove() {
      await stop()
      rmSync(folder, { recursive: true })
    },
  }
}
