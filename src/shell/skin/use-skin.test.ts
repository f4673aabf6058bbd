import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { logout } from '@/link/login/change-login'
import {
  answerRequests,
  emptyDevice,
  later,
  refusal,
  signInHere,
  until,
  type SentRequest,
} from '@/link/test-household'
import { announce, listen } from '@/platform/events'
import { setActiveBook } from '@/storage/active-book'
import { builtinSkins } from '@/ledger/skins/catalogue'
import { skinDigest } from '@/ledger/skins/package/digest'
import { testPackage } from '@/ledger/skins/package/test-packages'
import { validateSkinPackage } from '@/ledger/skins/package/validate'
import { cancelDialog, globalDialog, showAppAlert } from '@/ui/dialogs/dialogs'
import { openSkinLibrary } from '../errands'
import { installSkin, useSkin } from './use-skin'

const { currentSkinId, currentTheme, selectSkin, applySkinLocally, syncSkinWithCloud } = useSkin()

/** What the server knows of each person's choice. Their name is their login. */
let chosen: Record<string, string | undefined>
/** What a request meets on its way. */
let onTheWay: (request: SentRequest) => unknown
let stop = () => {}

const PUBLISHED = `usr_${'a'.repeat(32)}`
const ownPackage = () => validateSkinPackage(testPackage())

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  emptyDevice()
  chosen = {}
  onTheWay = () => {}
  const take = (skin: string) => async (request: SentRequest) => {
    const refused = await onTheWay(request)
    if (refused instanceof Response) return refused
    chosen[nameOf(request)] = request.query.skin_theme ?? skin
    return {}
  }
  answerRequests({
    'GET /api/preferences': async (request: SentRequest) => {
      const skin_theme = chosen[nameOf(request)]
      await onTheWay(request)
      return { skin_theme }
    },
    'PUT /api/preferences/skin': take(''),
    ...Object.fromEntries(builtinSkins.map(({ id }) => [`POST /api/skins/${id}/apply`, take(id)])),
    [`POST /api/skins/${PUBLISHED}/apply`]: take(PUBLISHED),
    [`GET /api/skin-studio/packages/${PUBLISHED}`]: async (request: SentRequest) => {
      await onTheWay(request)
      const skin = await ownPackage()
      return { data: { id: PUBLISHED, digest: await skinDigest(skin), package: skin } }
    },
  })
})

afterEach(() => {
  stop()
  delete window.AndroidBridge
})

const nameOf = ({ headers }: SentRequest) => headers.get('Authorization')!.replace('Bearer ', '')

/** Opens the page with what is stored on the device. */
function start() {
  stop()
  stop = installSkin()
}

async function signIn(name: string) {
  await signInHere({ userId: name, token: name })
  announce('auth:login-success')
  await syncSkinWithCloud()
}

/** Devices of one person. Taking one puts the other away with all that is stored on it. */
function openDevices() {
  const stored = new Map<string, Record<string, string>[]>()
  const storages = [localStorage, sessionStorage]
  let inHand = ''

  async function take(device: string) {
    if (device === inHand) return
    stored.set(
      inHand,
      storages.map((storage) => ({ ...storage })),
    )
    inHand = device
    for (const [index, storage] of storages.entries()) {
      storage.clear()
      const values = Object.entries(stored.get(device)?.[index] ?? {})
      for (const [key, value] of values) storage.setItem(key, value)
    }
    start()
    if (!stored.has(device)) await signIn('mum')
  }

  return { take, isOffline: new Set<string>() }
}

const noLine = () => Promise.reject(new TypeError('Failed to fetch'))

test('starts with the skin chosen on this device, whatever it was called then', () => {
  start()
  expect(currentSkinId.value).toBe('amber_gold')
  localStorage.setItem('cq_skin_selection:guest', 'purple')
  start()
  expect(currentTheme.value.id).toBe('space')
  expect(document.documentElement.dataset.skin).toBe('space')
})

test.each([
  [
    'stands on the other after its next sync',
    'phone cherry, tablet sync',
    { phone: 'cherry', tablet: 'cherry' },
  ],
  [
    'can be the one that everybody begins with',
    'phone cherry, tablet sync, phone amber_gold, tablet sync',
    { phone: 'amber_gold', tablet: 'amber_gold' },
  ],
  [
    'without a network is sent before the server is asked',
    'tablet matcha, phone sync, phone offline, phone cherry, phone start, phone online, phone sync, tablet sync',
    { phone: 'cherry', tablet: 'cherry' },
  ],
  [
    'outlives starts without a network, in whatever book',
    'phone matcha, phone sync, phone cherry, phone offline, phone start, phone sync, phone book, phone sync',
    { phone: 'cherry', tablet: 'amber_gold' },
  ],
  [
    'reaches the other when that is online again',
    'phone cherry, tablet sync, phone matcha, tablet offline, tablet sync, tablet online, tablet sync',
    { phone: 'matcha', tablet: 'matcha' },
  ],
])('a skin chosen on one device %s', async (_, story, worn) => {
  const { take, isOffline } = openDevices()
  let inHand = ''
  onTheWay = () => isOffline.has(inHand) && noLine()
  const deeds: Record<string, () => unknown> = {
    sync: syncSkinWithCloud,
    start,
    book: () => setActiveBook('another book'),
    offline: () => isOffline.add(inHand),
    online: () => isOffline.delete(inHand),
  }
  for (const step of story.split(', ')) {
    const [device, deed] = step.split(' ') as [string, string]
    await take((inHand = device))
    await (deeds[deed] ?? (() => selectSkin(deed)))()
  }
  for (const [device, skin] of Object.entries(worn)) {
    await take(device)
    expect(currentSkinId.value, device).toBe(skin)
  }
})

test("every user of the device finds the own skin again, and tells nobody else's", async () => {
  start()
  await signIn('mum')
  onTheWay = noLine
  await selectSkin('cherry')
  logout()
  expect(currentSkinId.value).toBe('amber_gold')

  onTheWay = () => {}
  await signIn('dad')
  expect(currentSkinId.value).toBe('amber_gold')
  await selectSkin('matcha')
  expect(chosen).toEqual({ dad: 'matcha' })
  // Without a sign-out in between, as when a login has ended.
  await signIn('mum')
  expect([currentSkinId.value, chosen.mum]).toEqual(['cherry', 'cherry'])
})

test.each([
  ['matcha', 'matcha'],
  ['amber', 'amber_gold'],
  ['default', 'cherry'],
  ['purple', 'cherry'],
  [`usr_${'b'.repeat(32)}`, 'cherry'],
])('when the server says %s, the skin is %s', async (choice, skin) => {
  await signInHere({ token: 'mum' })
  chosen.mum = choice
  applySkinLocally('cherry')
  await syncSkinWithCloud()
  expect(currentSkinId.value).toBe(skin)
})

test('a server that refuses a skin still notes it as a preference', async () => {
  await signInHere({ token: 'mum' })
  onTheWay = ({ path }) => path.endsWith('/apply') && noLine()
  await selectSkin('cherry')
  expect(chosen.mum).toBe('cherry')
})

test.each([
  [403, 'matcha', 'matcha'],
  [404, undefined, 'amber_gold'],
])(
  'after a refusal with %i the device returns to the skin that the server has',
  async (status, known, skin) => {
    await signInHere({ token: 'mum' })
    chosen.mum = known
    let asked = 0
    onTheWay = ({ method }) => {
      if (method === 'GET') return undefined
      asked++
      return refusal(status, { detail: '您还没有这款装扮' })
    }
    void showAppAlert('兑换成功')
    await selectSkin('deep_ocean')
    await syncSkinWithCloud()
    expect([currentSkinId.value, chosen.mum, asked]).toEqual([skin, known, 1])
    expect(globalDialog).toMatchObject({ visible: true, message: '兑换成功' })
    cancelDialog()
    await until(() => globalDialog.visible)
    expect(globalDialog.message).toBe('您还没有这款装扮')
    cancelDialog()
  },
)

test.each([
  ['', 'space', 'space'],
  ['amber_gold', 'space', 'amber_gold'],
  ['cherry', 'space', 'cherry'],
  ['', 'amber_gold', ''],
])('the server says "%s" and an older shell %s: the choice is %s', async (known, ofShell, choice) => {
  window.AndroidBridge = { getNativeSkin: () => ofShell }
  await signInHere({ token: 'mum' })
  chosen.mum = known
  start()
  await syncSkinWithCloud()
  expect([currentSkinId.value, chosen.mum]).toEqual([choice || 'amber_gold', choice])
})

test('in a shell nobody is taken to have chosen what the one before them wore', async () => {
  let ofShell = ''
  window.AndroidBridge = { getNativeSkin: () => ofShell, saveNativeSkin: (skin) => (ofShell = skin) }
  await signInHere({ userId: 'mum', token: 'mum' })
  start()
  await selectSkin('space')
  await signInHere({ userId: 'dad', token: 'dad' })
  await syncSkinWithCloud()
  await signIn('dad')
  expect([currentSkinId.value, chosen]).toEqual(['amber_gold', { mum: 'space' }])
})

test('of choices made one after the other the last one wins, whatever is still on the way', async () => {
  await signInHere({ token: 'mum' })
  chosen.mum = 'matcha'
  const worn: string[] = []
  const stopListening = listen('skin:changed', ({ detail }) => worn.push(detail.skinTheme))
  const { promise, settle } = later()
  onTheWay = () => promise
  const asked = syncSkinWithCloud()
  const choices = [selectSkin('sunset'), selectSkin('cherry')]
  settle()
  await Promise.all([asked, ...choices])
  expect(chosen.mum).toBe('cherry')

  const next = later()
  onTheWay = () => next.promise
  const first = selectSkin('space')
  const last = selectSkin('aurora')
  next.settle()
  await Promise.all([first, last])
  stopListening()
  expect(chosen.mum).toBe('aurora')
  expect(worn).toEqual(['sunset', 'cherry', 'space', 'aurora'])
})

test('a skin from a file is worn again after each start, and the server never hears of it', async () => {
  await signInHere({ userId: 'mum', token: 'mum' })
  chosen.mum = 'matcha'
  const { installSkinPackage } = await openSkinLibrary()
  const id = await installSkinPackage(await ownPackage())
  await selectSkin(id)
  expect(document.documentElement.dataset.skin).toBe(id)

  start()
  expect(currentTheme.value.id).toBe('amber_gold')
  await until(() => currentTheme.value.id === id)
  await syncSkinWithCloud()
  expect([currentSkinId.value, chosen.mum]).toEqual([id, 'matcha'])

  await signIn('dad')
  expect(currentSkinId.value).toBe('amber_gold')
  await signIn('mum')
  await until(() => currentSkinId.value === id)
})

test('a published skin is worn on all devices, until it is taken down', async () => {
  const { take } = openDevices()
  await take('phone')
  await selectSkin(PUBLISHED)
  expect(chosen.mum).toBe(PUBLISHED)
  await take('tablet')
  await syncSkinWithCloud()
  expect(currentSkinId.value).toBe(PUBLISHED)
  chosen.mum = 'amber_gold'
  await syncSkinWithCloud()
  expect(currentSkinId.value).toBe('amber_gold')
})

test('a skin that can not be had changes nothing, and one that comes late neither', async () => {
  await signInHere({ token: 'mum' })
  await selectSkin('cherry')
  await expect(selectSkin(`local_${'a'.repeat(24)}`)).rejects.toThrow('皮肤未安装')
  expect(currentSkinId.value).toBe('cherry')

  const { promise, settle } = later()
  onTheWay = ({ path }) => path.includes('skin-studio') && promise
  const first = selectSkin(PUBLISHED)
  await selectSkin('matcha')
  settle()
  await first
  expect([currentSkinId.value, chosen.mum]).toEqual(['matcha', 'matcha'])
})
