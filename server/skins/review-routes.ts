import { SkinDecision, SkinReviewsQuestion } from '@/protocol/console/skin-reviews'
import type { CloudSkinVersion } from '@/protocol/skins'
import type { Household } from '../household'
import { pageOf } from '../requests/pages'
import { serve, type App } from '../requests/serve'
import { changeState, LISTED } from './versions'

const DEEDS = { approve: '通过并公开', reject: '退回', disable: '下架' }

export function skinReviewRoutes(app: App, { database, log }: Household) {
  serve(
    app,
    'GET /api/admin/skin-studio/packages',
    { needs: 'operator', asks: SkinReviewsQuestion },
    ({ query: { state = 'all', keyword = '', ...asked } }) => {
      const wanted = { state, keyword: keyword.trim() }
      const isWanted = `(@state = 'all' OR state = @state) AND instr(lower(name), lower(@keyword))`
      const { total } = database.get<{ total: number }>(
        `SELECT count(*) AS total FROM skin_versions WHERE ${isWanted}`,
        wanted,
      )!
      const { page_size, start, total_pages } = pageOf(total, asked)
      // Those that wait for a decision come first.
      const data = database.all<CloudSkinVersion>(
        `SELECT ${LISTED} FROM skin_versions WHERE ${isWanted}
         ORDER BY state = 'pending' DESC, number DESC LIMIT @page_size OFFSET @start`,
        { ...wanted, page_size, start },
      )
      return { data, total, total_pages }
    },
  )

  serve(
    app,
    'POST /api/admin/skin-studio/packages/:id/review',
    { needs: 'operator', takes: SkinDecision },
    (request) => {
      const { action, note = '' } = request.body
      database.transaction(() => {
        const { name, version } = changeState(database, request.params.id, action)
        // It tells what is to be mended. With an approval nothing is.
        const reason = action === 'approve' ? '' : note.trim()
        database.run('UPDATE skin_versions SET review_note = ? WHERE id = ?', reason, request.params.id)
        log(request, `${DEEDS[action]}了社区装扮「${name}」v${version}`)
      })
      return { status: 'ok' }
    },
  )
}
