import { homedir } from 'node:os'
import { join } from 'node:path'

/** What both the server and `npm run operator` are told about the household. */
export const {
  HEHE_HOST = '127.0.0.1',
  HEHE_PORT = '8008',
  HEHE_DATA = join(homedir(), 'hehe-tally'),
} = process.env
