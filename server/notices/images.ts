import { randomUUID } from 'node:crypto'
import { pictureType } from '@/base/picture-type'
import type { Database } from '../database/database'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'

const TYPES = ['image/png', 'image/jpeg', 'image/webp']
const FOR_EVER = 'public, max-age=31536000, immutable'

/** Gives the address of the picture. */
export function storeImage(database: Database, content: Buffer = Buffer.alloc(0)): string {
  const type = pictureType(content) ?? ''
  if (!TYPES.includes(type)) throw new Refusal(422, '请选择 PNG、JPEG 或 WebP 图片')
  const name = `${randomUUID()}.${type.slice('image/'.length)}`
  database.run('INSERT INTO notice_images (name, media_type, content) VALUES (?, ?, ?)', name, type, content)
  return `/api/notifications/images/${name}`
}

/**
 * The pictures of notices are for whoever knows their name, since pictures in a page carry no login. A script in one would
 * run with that of the family: so nothing in them runs.
 */
export function imageRoute(app: App, { database }: Household) {
  /** Some ask and never take the answer. However many do, a picture lies in the memory once. */
  const onTheirWay = new Map<string, WeakRef<Buffer>>()

  serve(app, 'GET /api/notifications/images/:name', {}, ({ params: { name } }, reply) => {
    const read = <Row>(column: string) =>
      database.get<Row>(`SELECT ${column} FROM notice_images WHERE name = ?`, name)
    const image = read<{ media_type: string }>('media_type')
    if (!image) throw new Refusal(404, '图片不存在')
    const content = onTheirWay.get(name)?.deref() ?? read<{ content: Buffer }>('content')!.content
    onTheirWay.set(name, new WeakRef(content))
    return reply
      .header('content-security-policy', "default-src 'none'; sandbox")
      .header('cache-control', FOR_EVER)
      .type(image.media_type)
      .send(content)
  })
}
