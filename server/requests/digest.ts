/*
 * Gives a text's SHA-256 as 64 lowercase hexadecimal digits.
 */
import { createHash } from 'node:crypto'

export const digestOf = (text: string) => createHash('sha256').update(text).digest('hex')
