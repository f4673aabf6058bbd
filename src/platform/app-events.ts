import { androidBridge, askShell } from './bridges'

// What the shell around the page asks of it: to open the keypad, to show a tab, to follow a link. Its requests arrive
// as events on the window, or as a text that it kept while the page was not ready. Both pass the same checks.

interface AppEventDetails {
  'app:open_budget': undefined
  'app:open_keypad': { type?: 'EXPENSE' | 'INCOME'; category?: string }
  'app:quick_punch': undefined
  'app:quick_template': { name?: string; template_id?: string }
  'app:switch_tab': 'detail' | 'chart' | 'asset' | 'mine'
  'app:action_url': string
  'app:show_welcome_intro': undefined
}

type AppEventType = keyof AppEventDetails

export type NativeAppEvent<Type extends AppEventType = AppEventType> = {
  [Each in Type]: { type: Each; detail: AppEventDetails[Each] }
}[Type]

export type AppEventHandlers = { [Type in AppEventType]: (event: NativeAppEvent<Type>) => void }

const TABS = ['detail', 'chart', 'asset', 'mine']
const LONGEST_URL = 4096
const LONGEST_FIELD = 256
const LONGEST_MESSAGE = 8192

const REFUSED = Symbol('an event that nobody hears')

const nothing = () => undefined
const tab = (detail: unknown) => (TABS.includes(detail as string) ? detail : REFUSED)
const address = (detail: unknown) => (isText(detail, LONGEST_URL) && detail ? detail : REFUSED)

/** What each event may carry. Whatever else it carries is left out. */
const DETAILS: Record<AppEventType, (detail: unknown) => unknown> = {
  'app:open_budget': nothing,
  'app:open_keypad': (detail) => withKnownType(texts(detail, ['type', 'category'])),
  'app:quick_punch': nothing,
  'app:quick_template': (detail) => texts(detail, ['name', 'template_id']),
  'app:switch_tab': tab,
  'app:action_url': address,
  'app:show_welcome_intro': nothing,
}

export function validateAppEvent(type: unknown, detail?: unknown): NativeAppEvent | undefined {
  if (!isAppEventType(type)) return undefined
  const accepted = DETAILS[type](detail)
  return accepted === REFUSED ? undefined : ({ type, detail: accepted } as NativeAppEvent)
}

/** Reads an event that the shell kept. Older shells wrote it as a statement, which is read here and never run. */
export function parseNativeAppEvent(text: unknown): NativeAppEvent | undefined {
  if (!isText(text, LONGEST_MESSAGE)) return undefined
  const message = readJson(text)
  if (message !== REFUSED) {
    const { version, type, detail } = (message ?? {}) as Record<string, unknown>
    return version === 1 ? validateAppEvent(type, detail) : undefined
  }
  const [, type, literal] = OLDER_FORM.exec(text.trim()) ?? []
  const detail = literal === undefined ? undefined : readLiteral(literal.trim())
  return detail === REFUSED ? undefined : validateAppEvent(type, detail)
}

/** Hands each event to its handler as it was checked, never as it came. The result ends it. */
export function subscribeAppEvents(handlers: AppEventHandlers, target: EventTarget = window): () => void {
  const handle = <Type extends AppEventType>(event: NativeAppEvent<Type>) => handlers[event.type](event)
  const hear = (event: Event) => {
    const accepted = validateAppEvent(event.type, (event as CustomEvent).detail)
    if (accepted) handle(accepted)
  }
  const types = Object.keys(DETAILS)
  for (const type of types) target.addEventListener(type, hear)
  return () => types.forEach((type) => target.removeEventListener(type, hear))
}

/** Lets the event that the shell kept happen now. True when there was one. */
export function dispatchPendingAppEvent(target: EventTarget = window): boolean {
  const event = parseNativeAppEvent(askShell(() => androidBridge()?.consumePendingAppEvent?.()))
  if (event) target.dispatchEvent(new CustomEvent(event.type, { detail: event.detail }))
  return Boolean(event)
}

const isAppEventType = (type: unknown): type is AppEventType =>
  typeof type === 'string' && Object.hasOwn(DETAILS, type)

const isText = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.length <= longest

function texts(detail: unknown, names: string[]) {
  if (typeof (detail ?? {}) !== 'object' || Array.isArray(detail)) return REFUSED
  const given = Object.entries(detail ?? {}).filter(
    ([name, value]) => names.includes(name) && value !== undefined,
  )
  return given.every(([, value]) => isText(value, LONGEST_FIELD)) ? Object.fromEntries(given) : REFUSED
}

/** Records of any other type are not entered by hand: the keypad chooses. */
function withKnownType(detail: ReturnType<typeof texts>) {
  if (detail !== REFUSED && !['EXPENSE', 'INCOME'].includes(detail.type)) delete detail.type
  return detail
}

const OLDER_FORM = /^window\.dispatchEvent\(new CustomEvent\('([a-z_:]+)'(?:,\s*\{\s*detail:(.*)\})?\)\);?$/s

/** A text in single quotes, whose only escapes are those of the quote and of the backslash. */
const QUOTED = /^'((?:[^'\\\r\n\u2028\u2029]|\\['\\])*)'$/

function readLiteral(text: string): unknown {
  const value = readJson(text)
  if (value !== REFUSED) return value
  return QUOTED.exec(text)?.[1]?.replace(/\\(['\\])/g, '$1') ?? REFUSED
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return REFUSED
  }
}
