import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll } from 'vitest'
import { startServer, type Settings } from '../server'

/** A real server on an empty folder for the tests of a file, and requests to it as its household would send them. */
export async function startHousehold(pageFiles: Record<string, string | Buffer> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'household-'))
  const settings = {
    host: '127.0.0.1',
    port: 0,
    dataFolder: join(folder, 'data'),
    pageFolder: join(folder, 'page'),
  }
  for (const [name, content] of Object.entries({ 'index.html': '<title>page</title>', ...pageFiles })) {
    mkdirSync(dirname(join(settings.pageFolder, name)), { recursive: true })
    writeFileSync(join(settings.pageFolder, name), content)
  }

  let server = await startServer(settings)
  afterAll(async () => {
    await server.stop()
    rmSync(folder, { recursive: true })
  })
  let people = 0

  async function call(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
    const response = await fetch(server.address + path, {
      method,
      headers: method === 'GET' ? headers : { 'content-type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    const text = await response.text()
    const isJson = response.headers.get('content-type')?.includes('json')
    return { status: response.status, headers: response.headers, body: isJson ? JSON.parse(text) : text }
  }

  /** Registers someone new and gives what they can do: requests with their login. */
  async function register(password = 'correct horse', address?: string) {
    const phone = String(13800000000 + ++people)
    // From a home of their own: many at once from one address have to wait.
    const from = { 'x-forwarded-for': address ?? `10.0.0.${people % 250}` }
    const reply = await call('POST', '/api/auth/register', { phone, password }, from)
    return signedIn(phone, reply.body)
  }

  /** Signs someone in once more, as on another device. */
  async function signIn(phone: string, password: string) {
    return signedIn(phone, (await call('POST', '/api/auth/login', { username: phone, password })).body)
  }

  async function signedIn(phone: string, { token, user }: { token: string; user: { id: string } }) {
    const headers = { authorization: `Bearer ${token}` }
    const books = await call('GET', '/api/books', undefined, headers)
    return {
      phone,
      token,
      user,
      bookId: books.body[0].id as string,
      get: (path: string, more = {}) => call('GET', path, undefined, { ...headers, ...more }),
      post: (path: string, body?: unknown, more = {}) => call('POST', path, body, { ...headers, ...more }),
      put: (path: string, body?: unknown, more = {}) => call('PUT', path, body, { ...headers, ...more }),
      patch: (path: string, body?: unknown, more = {}) => call('PATCH', path, body, { ...headers, ...more }),
      delete: (path: string, more = {}) => call('DELETE', path, undefined, { ...headers, ...more }),
    }
  }

  return {
    call,
    register,
    signIn,
    dataFolder: settings.dataFolder,
    address: () => server.address,
    async restart(whileStopped = () => {}, change: Partial<Settings> = {}) {
      await server.stop()
      whileStopped()
      server = await startServer({ ...settings, ...change })
    },
  }
}

export type Household = Awaited<ReturnType<typeof startHousehold>>
export type Person = Awaited<ReturnType<Household['register']>>
