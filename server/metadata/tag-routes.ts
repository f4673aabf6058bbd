import type { FastifyInstance } from 'fastify'
import type { Database } from '../database/database'
import { textField } from '../requests/fields'
import { Refusal } from '../requests/refusal'

interface CategoryTag {
  category_name: string
  tag: string
}

const LONGEST = 50

/** The quick tags that a person has added to the categories of a book. The standard ones are part of the page. */
export function tagRoutes(app: FastifyInstance, database: Database) {
  app.get('/api/categories/tags/all', ({ user, book }) => {
    const categories = database.all<{ name: string; tags: string }>(
      `SELECT category_name AS name, json_group_array(tag ORDER BY rowid) AS tags FROM category_tags
       WHERE user_id = ? AND book_id = ? GROUP BY category_name`,
      user.id,
      book.id,
    )
    return Object.fromEntries(categories.map(({ name, tags }) => [name, JSON.parse(tags)]))
  })

  app.post('/api/categories/tags/add', ({ user, book, body }) => {
    const { category_name, tag } = readTag(body)
    database.run(
      'INSERT OR IGNORE INTO category_tags VALUES (?, ?, ?, ?)',
      user.id,
      book.id,
      category_name,
      tag,
    )
    return { status: 'ok' }
  })

  app.delete('/api/categories/tags/remove', ({ user, book, query }) => {
    const { category_name, tag } = readTag(query)
    database.run(
      'DELETE FROM category_tags WHERE user_id = ? AND book_id = ? AND category_name = ? AND tag = ?',
      user.id,
      book.id,
      category_name,
      tag,
    )
    return { status: 'ok' }
  })

  app.post('/api/categories/tags/reset-default', ({ user, book }) => {
    database.run('DELETE FROM category_tags WHERE user_id = ? AND book_id = ?', user.id, book.id)
    return { status: 'ok' }
  })
}

function readTag(source: unknown): CategoryTag {
  const category_name = textField(source, 'category_name').trim()
  const tag = textField(source, 'tag').trim()
  const isFit = [category_name, tag].every((text) => text && [...text].length <= LONGEST)
  if (!isFit) throw new Refusal(422, '标签需为 1–50 个字符')
  return { category_name, tag }
}
