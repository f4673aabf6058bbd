import { SKIN_SPEC } from '@/ledger/skins/package/skin-spec'
import { readSkinZip } from '@/ledger/skins/package/zip/read-skin-zip'
import { OFFICIAL_SKIN_PACKS } from '@/ledger/skins/packs/official-packs'
import { writeStarterZip } from '@/ledger/skins/packs/starter-package'
import { SkinUpload } from '@/protocol/skins'
import type { Household } from '../household'
import { assertVisible } from '../people/wearable-skin'
import { pause } from '../requests/in-turns'
import { serve, type App } from '../requests/serve'
import { addVersion, changeState, publicPicture, readPackage, versionsOf } from './versions'

/** For everybody: pictures and downloads are asked for without a login. */
export function openSkinRoutes(app: App, { database }: Household) {
  serve(app, 'GET /api/skins/:id/preview', {}, async ({ params }, reply) => {
    // It is looked for in the whole package, for whoever asks and as often as they do.
    await pause()
    const { mime, data } = publicPicture(database, params.id)
    return reply
      .type(mime)
      .header('content-security-policy', "default-src 'none'; sandbox")
      .header('cache-control', 'max-age=3600')
      .send(Buffer.from(data, 'base64'))
  })

  serve(app, 'GET /api/skin-studio/template.zip', {}, async (_, reply) =>
    reply
      .type('application/zip')
      .header('content-disposition', 'attachment; filename="my-skin.zip"')
      .send(Buffer.from(await writeStarterZip())),
  )

  serve(app, 'GET /api/skin-studio/examples', {}, () => ({ data: OFFICIAL_SKIN_PACKS }))
}

/** What authors do with their skins. The scope is their own, since archives are read nowhere else. */
export function skinStudioRoutes(app: App, { database }: Household) {
  app.addContentTypeParser('application/zip', { parseAs: 'buffer' }, (_request: unknown, archive: Buffer) =>
    readSkinZip(archive),
  )

  serve(app, 'GET /api/skin-studio/packages', {}, ({ user }) => ({ data: versionsOf(database, user.id) }))

  serve(app, 'GET /api/skin-studio/packages/:id', {}, ({ user, params }) => {
    assertVisible(database, user.id, params.id)
    return { data: readPackage(database, params.id) }
  })

  const upload = { takes: SkinUpload, bodyLimit: SKIN_SPEC.maxPackageBytes }
  for (const root of ['/api', '/api/v1'] as const) {
    serve(app, `POST ${root}/skin-studio/packages`, upload, async ({ user, body }) => ({
      data: await addVersion(database, user.id, body),
    }))

    serve(app, `POST ${root}/skin-studio/packages/:id/submit`, {}, ({ user, params }) => {
      changeState(database, params.id, 'submit', user.id)
      return { status: 'ok' }
    })

    serve(app, `DELETE ${root}/skin-studio/packages/:id`, {}, ({ user, params }) => {
      database.transaction(() => changeState(database, params.id, 'withdraw', user.id))
      return { status: 'ok' }
    })
  }
}
