import { CategoryTag } from '@/protocol/tags'
import type { Household } from '../household'
import { serve, type App } from '../requests/serve'

/** The quick tags that a person has added to the categories of a book. The standard ones are part of the page. */
export function tagRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/categories/tags/all', { needs: 'membership' }, ({ user, book }) => {
    const categories = database.all<{ name: string; tags: string }>(
      `SELECT category_name AS name, json_group_array(tag ORDER BY rowid) AS tags FROM category_tags
       WHERE user_id = ? AND book_id = ? GROUP BY category_name`,
      user.id,
      book.id,
    )
    return Object.fromEntries(categories.map(({ name, tags }) => [name, JSON.parse(tags)]))
  })

  serve(
    app,
    'POST /api/categories/tags/add',
    { needs: 'membership', takes: CategoryTag },
    ({ user, book, body }) => {
      const add = 'INSERT OR IGNORE INTO category_tags VALUES (?, ?, ?, ?)'
      database.run(add, user.id, book.id, body.category_name.trim(), body.tag.trim())
      return { status: 'ok' }
    },
  )

  serve(
    app,
    'DELETE /api/categories/tags/remove',
    { needs: 'membership', asks: CategoryTag },
    ({ user, book, query }) => {
      database.run(
        'DELETE FROM category_tags WHERE user_id = ? AND book_id = ? AND category_name = ? AND tag = ?',
        user.id,
        book.id,
        query.category_name.trim(),
        query.tag.trim(),
      )
      return { status: 'ok' }
    },
  )

  serve(app, 'POST /api/categories/tags/reset-default', { needs: 'membership' }, ({ user, book }) => {
    database.run('DELETE FROM category_tags WHERE user_id = ? AND book_id = ?', user.id, book.id)
    return { status: 'ok' }
  })
}
