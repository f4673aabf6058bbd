import { saveOperator } from '../console/operators'
import { openDatabase } from '../database/database'
import type { Household } from './household'

/** Runs `npm run operator` beside the server, and gives the token of the link. */
export async function makeOperator({ dataFolder }: Household, name: string, password: string) {
  const database = openDatabase(dataFolder)
  try {
    return await saveOperator(database, name, password)
  } finally {
    database.close()
  }
}

/** Hands a token to the entrance, from some address, and gives the pass that a browser then sends. */
export async function passEntrance(household: Household, token: string, from = '10.0.0.1') {
  const reply = await fetch(`${household.address()}/entrance-secret-key`, {
    method: 'POST',
    body: token,
    headers: { 'x-forwarded-for': from },
  })
  return { status: reply.status, cookie: reply.headers.get('set-cookie')?.split(';')[0] ?? '' }
}

/** An operator who has signed in to the console: `get` and `post` ask as its page does. */
export async function openConsole(household: Household, name = 'lin', password = 'right horse') {
  const token = await makeOperator(household, name, password)
  const { cookie } = await passEntrance(household, token)
  const signedIn = await household.call('POST', '/api/auth/login', { username: name, password })
  const headers: Record<string, string> = { cookie, authorization: `Bearer ${signedIn.body.token}` }

  return {
    token,
    headers,
    get: (path: string) => household.call('GET', path, undefined, headers),
    post: (path: string, body?: unknown, more = {}) =>
      household.call('POST', path, body, { ...headers, ...more }),
    /** Shows everything in clear: with the password the first time, then with a code. */
    async unlock(code = password) {
      const reply = await household.call('POST', '/api/admin/auth/unlock-privacy', { code }, headers)
      if (reply.status === 200) headers['x-admin-privilege-token'] = reply.body.data.token
      return reply
    },
  }
}
