/*
 * Runs the studio as its composable, without a page around it, from choosing a file to installing,
 * wearing and removing a skin. Each studio lives in an effect scope that the test can stop, which
 * stands for closing it. The server's answers and the switch to the console are set per test, and
 * the worn skin, the messages and the requests sent show the result.
 */
import { effectScope } from 'vue'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { skinDigest } from '@/ledger/skins/package/digest'
import { testPackage } from '@/ledger/skins/package/test-packages'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { answerRequests, emptyDevice, later, refusal, signInHere, until } from '@/link/test-household'
import { selectSkin } from '@/shell/skin/use-skin'
import { globalDialog } from '@/ui/dialogs/dialogs'
import { currentSkinId } from '@/ui/skins/worn-skin'
import { useStudio } from './use-studio'
import { useWorks } from './works/use-works'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory must find this object
 * already there.
 */
const page = vi.hoisted(() => ({ isConsole: false }))

vi.mock('@/platform/run-mode', async (original) => ({
  ...(await original<object>()),
  // A getter, so that a test can switch to the console after the modules have been loaded.
  get IS_ADMIN_CONSOLE() {
    return page.isConsole
  },
}))

beforeEach(async () => {
  page.isConsole = false
  emptyDevice()
  await signInHere()
})

function openStudio() {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return scope.run(useStudio)!
}

const fileOf = (name: string) =>
  new File([JSON.stringify(testPackage({ manifest: { name } }))], `${name}.heheskin.json`)

test('a file is tried on, installed and worn, and once it is removed the default skin is back', async () => {
  answerRequests({})
  const studio = openStudio()
  const names = () => studio.installed?.map((skin) => skin.package.manifest.name)
  for (const name of ['静海', '晚霞']) {
    await studio.importFile(fileOf(name))
    expect(studio.candidate?.manifest.name).toBe(name)
    await studio.install(studio.candidate!)
  }
  await until(() => names()?.length === 2)
  // Installing also puts the skin on, so one of the two is worn and the other only stored.
  const [worn, other] = [currentSkinId.value, studio.installed!.find(({ id }) => id !== currentSkinId.value)!]
  expect(worn).toMatch(/^local_/)

  await studio.remove(other.id)
  // Removing a skin that isn't worn must leave the worn one alone.
  expect(currentSkinId.value).toBe(worn)
  await studio.remove(worn)
  expect(currentSkinId.value).toBe('amber_gold')
  await until(() => names()?.length === 0)
})

test('a file that is not in order changes nothing, and is told', async () => {
  answerRequests({})
  const studio = openStudio()
  await studio.importFile(fileOf('静海'))
  await studio.importFile(new File(['{"schema":"other"}'], 'a.json'))
  expect(studio.failure).toBe('请选择 hehe-skin/v1 格式的皮肤包')
  // The type given with the file is what turns it away as a picture; its content is never read.
  await studio.importFile(new File(['\xff\xd8'], 'sky.jpg', { type: 'image/jpeg' }))
  expect(studio.failure).toContain('这是一张图片')
  // The failed imports leave the earlier candidate in place, so it can still be installed.
  expect(studio.candidate?.manifest.name).toBe('静海')
  expect(currentSkinId.value).toBe('amber_gold')
})

test('one thing at a time', async () => {
  answerRequests({})
  const studio = openStudio()
  // Not awaited on purpose: the second import comes while the first is running and is dropped, not
  // queued.
  const first = studio.importFile(fileOf('静海'))
  await studio.importFile(fileOf('晚霞'))
  await first
  expect(studio.candidate?.manifest.name).toBe('静海')
})

/** Begins something in a studio that closes at once. */
function beginAndLeave(begin: (studio: ReturnType<typeof useStudio>) => Promise<void>) {
  const scope = effectScope()
  const done = scope.run(() => begin(useStudio()))
  // The scope ends as soon as the work has begun, so whatever it has to tell comes after the
  // studio is closed.
  scope.stop()
  return done
}

test('whoever closes the studio reads what was refused, but not what became of a preview', async () => {
  const reply = later<Response>()
  answerRequests({ 'POST /api/skin-studio/packages': () => reply.promise })
  await beginAndLeave((studio) => studio.importFile(new File(['{"schema":"other"}'], 'a.json')))
  // A failed import only concerned the preview, which is gone with the studio, so no dialog opens.
  expect(globalDialog.visible).toBe(false)

  const skin = await validateSkinPackage(testPackage())
  const done = beginAndLeave((studio) => useWorks(studio).upload(skin))
  // The answer is held back until here, so the refusal surely arrives after closing. An upload was
  // meant to last, and its failure goes to the global dialog.
  reply.settle(refusal(409, { detail: '同一版本已有其他内容' }))
  await done
  expect(globalDialog).toMatchObject({
    visible: true,
    title: '上传作品未成功',
    message: '同一版本已有其他内容',
  })
})

const id = `usr_${'a'.repeat(32)}`

async function answerWithPublished(answers: Record<string, unknown>) {
  const skin = await validateSkinPackage(testPackage())
  return answerRequests({
    [`GET /api/skin-studio/packages/${id}`]: {
      data: { id, digest: await skinDigest(skin), package: skin },
    },
    ...answers,
  })
}

test('a published skin that was removed does not come back with the next sync', async () => {
  // The server's preferences go on naming the removed skin, so a sync that trusted them would put
  // it back on.
  const sent = await answerWithPublished({
    [`POST /api/skins/${id}/apply`]: {},
    'POST /api/skins/amber_gold/apply': {},
    'GET /api/preferences': { skin_theme: id },
  })
  const studio = openStudio()
  await studio.wear(id)
  expect(currentSkinId.value).toBe(id)
  await studio.remove(id)
  // The server has to hear of the default skin as well. That request goes out in the background,
  // hence the wait.
  await vi.waitFor(() => expect(sent.at(-1)?.path).toBe('/api/skins/amber_gold/apply'))
  expect(currentSkinId.value).toBe('amber_gold')
})

test('a skin that the server refuses is not said to be put on', async () => {
  // The package itself can be fetched and installed; only the choice is refused. The skin the
  // server names in the preferences is then the one worn.
  await answerWithPublished({
    [`POST /api/skins/${id}/apply`]: refusal(404),
    'GET /api/preferences': { skin_theme: 'cherry' },
  })
  const studio = openStudio()
  await studio.wear(id)
  expect(currentSkinId.value).toBe('cherry')
  expect(studio.outcome).toBe('')
})

test('the console wears no skin from a file, and says so. What was chosen in the application holds', async () => {
  answerRequests({})
  await selectSkin('cherry')
  const before = { ...localStorage }
  // Makes sure the choice is part of the copy. Otherwise the comparison at the end could pass
  // without any choice having been stored.
  expect(Object.values(before)).toContain('"cherry"')
  // Switched only now, so that the choice above was still made as in the application.
  page.isConsole = true
  const studio = openStudio()
  await studio.importFile(fileOf('静海'))
  await studio.install(studio.candidate!)
  await until(() => studio.installed?.length === 1)
  await studio.wear(studio.installed![0]!.id)
  expect(studio.outcome).toContain('控制台不换装扮')
  // Installing and wearing in the console must leave local storage exactly as it was, because the
  // application reads its choice from there.
  expect({ ...localStorage }).toEqual(before)
})
