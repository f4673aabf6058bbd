/*
 * Registers the operator's routes for the archive of releases: reading needs `operator`, changes
 * need `unlocked`. An uploaded package lands in the arrivals folder, its texts and content are
 * checked, and only then is it moved in among the packages and published. Routes that can leave a
 * package without a release end with `deleteUnnamed`, which compares the folder with the releases
 * as they stand by then.
 */
import { stat } from 'node:fs/promises'
import { LARGEST_PACKAGE, PACKAGE_TOO_LARGE } from '@/base/release'
import { BuildQuestion, BuildRequest, ReleaseFields } from '@/protocol/console/releases'
import type { AppVersionRecord } from '@/protocol/releases'
import type { Household } from '../household'
import { Refusal } from '../requests/refusal'
import { serve, type App } from '../requests/serve'
import { addRelease, changeRelease, deleteRelease, findRelease, listArchive, publishPackage } from './archive'
import { isPackage } from './is-package'
import { deleteUnnamed, keepPackage, openArrivals } from './packages'
import { readUpload } from './read-upload'

/** So long does the largest package take over a line of half a megabit. */
const AN_HOUR = 60 * 60_000

/**
 * Calling this empties the arrivals folder through `openArrivals`, so it has to happen before
 * uploads come in, not while one is arriving.
 */
export function archiveRoutes(app: App, { database, log }: Household) {
  const PACKAGE = {
    largestFile: LARGEST_PACKAGE,
    otherwise: PACKAGE_TOO_LARGE,
    folder: openArrivals(database),
    patience: AN_HOUR,
  }

  serve(app, 'GET /api/admin/versions', { needs: 'operator' }, () => listArchive(database))

  serve(
    app,
    'POST /api/admin/versions',
    { needs: 'unlocked', takes: ReleaseFields, once: true },
    (request) => {
      const release = addRelease(database, request.body)
      log(request, `录入了版本 ${describe(release)}`)
      return release
    },
  )

  serve(app, 'PUT /api/admin/versions/:id', { needs: 'unlocked', takes: ReleaseFields }, async (request) => {
    const changed = database.transaction(() => {
      const release = changeRelease(database, findRelease(database, request.params.id), request.body)
      log(request, `修改了版本 ${describe(release)}`)
      return release
    })
    // A new download address may leave the old package unnamed. This has to follow the change, or
    // that package would still count as named.
    await deleteUnnamed(database)
    return changed
  })

  serve(app, 'DELETE /api/admin/versions/:id', { needs: 'unlocked' }, async (request) => {
    database.transaction(() => {
      const release = findRelease(database, request.params.id)
      deleteRelease(database, release)
      log(request, `删除了版本 ${describe(release)}`)
    })
    await deleteUnnamed(database)
    return { status: 'ok' }
  })

  serve(app, 'POST /api/admin/versions/upload-apk', { needs: 'unlocked', form: PACKAGE }, async (request) => {
    const { texts, paths } = request.body
    // Wrong texts are refused before the file is opened. `isPackage` then also syncs it to the
    // disk, before any release names it.
    const upload = readUpload(texts)
    if (!paths.file || !(await isPackage(paths.file)))
      throw new Refusal(422, '这不是完整的 Android 安装包（.apk），请重新选择')
    // Measured before `keepPackage` renames the file, since nothing lies under this path
    // afterwards.
    const { size } = await stat(paths.file)
    database.transaction(() => {
      const name = keepPackage(database, paths.file!, upload)
      // 52,428,800 bytes become `50.0 MB`.
      const file_size = `${(size / 2 ** 20).toFixed(1)} MB`
      publishPackage(database, name, { ...upload, file_size, download_url: `/download/${name}` })
      log(request, `发布了安装包 ${name}（${upload.platform}）`)
    })
    await deleteUnnamed(database)
    return { status: 'ok' }
  })

  serve(app, 'POST /api/admin/versions/build-local', { needs: 'unlocked', takes: BuildRequest }, () => {
    throw new Refusal(422, '这台服务器不能构建安装包：请在保管签名密钥的电脑上构建，再上传')
  })

  // `build-local` starts nothing, so there is no task to find, whatever is asked.
  serve(app, 'GET /api/admin/versions/build-progress', { needs: 'operator', asks: BuildQuestion }, () => {
    throw new Refusal(404, '没有这个构建任务')
  })
}

const describe = ({ version_name, version_code, platform }: AppVersionRecord) =>
  `${version_name} (Build ${version_code}, ${platform})`
