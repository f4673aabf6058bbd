import type { Static, TSchema } from 'typebox'
import { isLike } from './descriptions'
import { Refusal } from './refusal'

/** Lets a device go on where its last page ended. It sends the place back as it got it; `refusal` answers anything else. */
export function describeCursor<Place extends TSchema>(place: Place, refusal: string) {
  const isPlace = isLike(place)
  return {
    write: (here: Static<Place>) => Buffer.from(JSON.stringify(here)).toString('base64url'),
    read(cursor: string): Static<Place> {
      const here = parse(Buffer.from(cursor, 'base64url').toString())
      if (!isPlace(here)) throw new Refusal(400, refusal)
      return here
    },
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
