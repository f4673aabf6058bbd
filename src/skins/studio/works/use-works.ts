import { proxyRefs } from 'vue'
import { Failure } from '@/base/failure'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { hasStoredUser } from '@/link/login/credentials'
import { ask } from '@/link/requests/ask'
import { loadSkins } from '@/link/skins/skin-list'
import type { CloudSkinVersion } from '@/protocol/skins'
import { syncSkinWithCloud } from '@/shell/skin/use-skin'
import { live } from '@/storage/live'
import { useAnswer } from '@/ui/use-answer'
import { decodePicture } from '../../library/decode-picture'
import type { Studio } from '../use-studio'

const FAILED = '皮肤操作失败'
/** For two megabytes on a slow line. */
const LONGEST_UPLOAD = 60_000

export type Works = ReturnType<typeof useWorks>

/** The skins that an author keeps on the server, version by version, and what can be done with them. */
export function useWorks(studio: Studio) {
  const isSignedIn = live(hasStoredUser)
  const { answer, failure, again } = useAnswer((signal) =>
    isSignedIn.value
      ? ask('GET /api/skin-studio/packages', {}, FAILED, { signal }).catch(explain)
      : undefined,
  )

  /** The version of the same work that everybody has, while this one waits. */
  const publicVersion = ({ work, state }: CloudSkinVersion) =>
    state === 'private'
      ? answer.value?.data.find((other) => other.work === work && other.state === 'approved')
      : undefined

  const upload = (skin: SkinPackage) =>
    studio.run('上传作品', async () => {
      const sent = { body: skin }
      const way = { patience: LONGEST_UPLOAD }
      const { data: work } = await ask('POST /api/skin-studio/packages', sent, FAILED, way)
      await again()
      if (work.state === 'approved') return '这个版本已经公开，内容没有变化。'
      const known = publicVersion(work)
      return known
        ? `新版本已上传，公开的仍是 v${known.version}。确认版权后可提交公开审核。`
        : '已上传，仅自己可见。确认版权后可提交公开审核。'
    })

  const submit = (id: string) =>
    studio.run('提交审核', async () => {
      await ask('POST /api/skin-studio/packages/:id/submit', { id }, FAILED).finally(again)
    })

  const withdraw = (id: string) =>
    studio.run('撤回作品', async () => {
      await ask('DELETE /api/skin-studio/packages/:id', { id }, FAILED).finally(again)
      // The gallery offers it no longer, and whoever wore it has the default skin again.
      void loadSkins().catch(() => {})
      void syncSkinWithCloud()
    })

  const tryOn = (id: string) =>
    studio.tryOn('下载预览', () => fetchPackage(id), '已载入预览，尚未改变当前装扮。')

  return proxyRefs({ isSignedIn, answer, failure, again, publicVersion, upload, submit, withdraw, tryOn })
}

export async function fetchPackage(id: string): Promise<SkinPackage> {
  const { data } = await ask('GET /api/skin-studio/packages/:id', { id }, FAILED)
  return validateSkinPackage(data.package, decodePicture)
}

function explain(cause: unknown): never {
  throw new Failure('云端暂不可用，本机已安装的皮肤仍可使用。', { cause })
}
