import { onScopeDispose, proxyRefs, ref, shallowRef } from 'vue'
import { DEFAULT_SKIN } from '@/ledger/skins/catalogue'
import type { SkinPackage } from '@/ledger/skins/package/skin-package'
import type { OfficialSkinPack } from '@/ledger/skins/packs/official-packs'
import { listen } from '@/platform/events'
import { IS_ADMIN_CONSOLE } from '@/platform/run-mode'
import { applySkinLocally, selectSkin } from '@/shell/skin/use-skin'
import { currentSkinId } from '@/ui/skins/worn-skin'
import { useAnswer } from '@/ui/use-answer'
import { useDeed, type Current } from '@/ui/use-deed'
import { parseSkinFile } from '../library/skin-file'
import { installSkinPackage, listInstalledSkins, removeInstalledSkin } from '../library/skin-library'
import { fetchOfficialPack } from '../packs/fetch-official-pack'

export type StudioTab = 'workshop' | 'installed' | 'cloud' | 'reviews'
export type Studio = ReturnType<typeof useStudio>

const LOOK = 'look'

/** What one studio shows and can do. Its tabs share it, so that one thing happens at a time. */
export function useStudio() {
  const tab = ref<StudioTab>('workshop')
  /** The package on the phone. It has been validated, and nobody wears it yet. */
  const candidate = shallowRef<SkinPackage>()
  /** What is being done. */
  const doing = ref('')
  /** What came of it. */
  const outcome = ref('')

  const { busy, failure, attempt, giveUp } = useDeed({ inPlace: true })
  onScopeDispose(() => giveUp(LOOK))

  async function begin(
    name: string,
    work: (current: Current) => Promise<string | void>,
    about?: typeof LOOK,
  ) {
    if (busy.value) return
    doing.value = name
    outcome.value = ''
    await attempt(
      `${name}未成功`,
      async (current) => void (outcome.value = (await work(current)) ?? ''),
      '操作失败，请重试',
      about,
    )
  }

  /** The work gives the sentence about its success, if there is any to tell. */
  const run = (name: string, work: () => Promise<string | void>) => begin(name, work)

  /** For what only the studio shows: whoever closes it waits no more. */
  const look = (name: string, work: (current: Current) => Promise<string>) => begin(name, work, LOOK)

  /** Puts a package on the phone, wherever it comes from. */
  const tryOn = (name: string, read: () => Promise<SkinPackage>, told: string) =>
    look(name, async (current) => {
      candidate.value = await current(read())
      tab.value = 'workshop'
      return told
    })

  const importFile = (file: File) =>
    tryOn('检查皮肤包', () => parseSkinFile(file), '校验通过。预览使用示例数字，尚未更改当前装扮。')

  const tryOnOfficial = (pack: OfficialSkinPack) =>
    tryOn(
      `载入 ${pack.name}`,
      async () => parseSkinFile(await fetchOfficialPack(pack)),
      '已载入预览。安装前不会更改当前装扮。',
    )

  const install = (skin: SkinPackage) =>
    run('安装皮肤', async () => {
      await selectSkin(await installSkinPackage(skin))
      return '已在本机安装，可离线使用。'
    })

  const wear = (id: string) =>
    run('应用装扮', async () => {
      await selectSkin(id)
      // The server may have refused it, and the person knows already.
      if (!IS_ADMIN_CONSOLE) return id === currentSkinId.value ? '已应用装扮。' : undefined
      return id.startsWith('local_')
        ? '控制台不换装扮。请在这台设备的记账应用里打开「个性装扮」，从「进入工坊」使用。'
        : '控制台不换装扮，您的记账应用会在同步后换上。'
    })

  const remove = (id: string) =>
    run('移除本机皮肤', async () => {
      await removeInstalledSkin(id)
      if (id !== currentSkinId.value) return
      // What only this device knows is no news for the others. A published skin would come back with the next sync.
      if (id.startsWith('local_')) applySkinLocally(DEFAULT_SKIN)
      else await selectSkin(DEFAULT_SKIN)
    })

  const library = useAnswer(listInstalledSkins, '本机皮肤库暂时无法读取，请重试')
  onScopeDispose(listen('skins:installed', library.again))

  return proxyRefs({
    tab,
    candidate,
    busy,
    doing,
    outcome,
    failure,
    dismissFailure: () => giveUp(),
    run,
    look,
    tryOn,
    importFile,
    tryOnOfficial,
    install,
    wear,
    remove,
    installed: library.answer,
    libraryFailure: library.failure,
    readLibrary: library.again,
  })
}
