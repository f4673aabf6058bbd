import { homedir } from 'node:os'
import { join } from 'node:path'
import { readOrigin } from './requests/read-origin'

/** What both the server and `npm run operator` are told about the household. */
export const {
  HEHE_HOST = '127.0.0.1',
  HEHE_PORT = '8008',
  HEHE_DATA = join(homedir(), 'hehe-tally'),
} = process.env

/** The address under which other devices open the server, if the household has named it. */
export function readPublicUrl(): string | undefined {
  const { HEHE_PUBLIC_URL } = process.env
  return HEHE_PUBLIC_URL ? readOrigin('HEHE_PUBLIC_URL', HEHE_PUBLIC_URL) : undefined
}
