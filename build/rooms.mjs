// Which room may use which: the linter reads it here, and the README tells the same.
import { dirname, posix } from 'node:path'

/** From the ground up. Each room uses those of the floors below it, never a neighbour, and never one above. */
const FLOORS = [
  ['base'],
  ['platform', 'ledger'],
  ['protocol'],
  ['storage'],
  ['link'],
  ['ui'],
  ['record'],
  ['shell'],
  [
    'home',
    'assets',
    'analytics',
    'capture',
    'ai',
    'recovery',
    'books',
    'points',
    'profile',
    'skins',
    'widgets',
  ],
  ['admin', 'preview'],
]

/** The same for the rooms of the server. Those that are not named stand on top, and nobody but the console uses them. */
const SERVER_FLOORS = [
  ['database'],
  ['requests'],
  ['journal', 'people', 'pictures'],
  ['accounting', 'preferences', 'sms', 'vault'],
  ['budgets', 'portfolio'],
  ['books'],
  ['attachments', 'sync'],
  ['settlement'],
  ['records'],
  ['import'],
  ['assistant'],
]

/** Those that run in other places than the page, with all that they may use of its rooms. */
const ELSEWHERE = { protocol: ['base', 'ledger'], server: ['base', 'ledger', 'protocol'], 'page-worker': [] }

/** What the server checks requests by must not reach the page: the rooms there take no more than types from it. */
const FOR_THE_SERVER = 'protocol'

/** The shell's tables are the one way up: they load every room on demand. */
const TABLES = ['src/shell/layers.ts', 'src/shell/tabs.ts', 'src/shell/errands.ts']

const IMPORTS = ['ImportDeclaration', 'ImportExpression', 'ExportNamedDeclaration', 'ExportAllDeclaration']

const walls = {
  create(context) {
    const file = posix.relative(context.cwd, context.filename)
    const room = roomOf(file)
    if (!room || TABLES.includes(file)) return {}

    const check = ({ source, importKind, exportKind }) => {
      const used = typeof source?.value === 'string' && roomOf(pathOf(source.value, file))
      if (!used) return
      if (room === 'server' && used === 'server') return checkServer(source)
      if (used === room) return
      if (!mayUse(room, used)) {
        context.report({ node: source, message: `${room} 不能使用 ${used}：每一间只用它下面的，见 README。` })
      } else if (used === FOR_THE_SERVER && room !== 'server' && ![importKind, exportKind].includes('type')) {
        context.report({ node: source, message: `页面只用 ${used} 的类型，请写 import type。` })
      }
    }
    const own = serverRoomOf(file)
    const checkServer = (source) => {
      const other = serverRoomOf(pathOf(source.value, file))
      if (!own || !other || own === other || serverFloorOf(other) < serverFloorOf(own)) return
      context.report({
        node: source,
        message: `server/${own} 不能使用 server/${other}：每一间只用它下面的。`,
      })
    }
    return Object.fromEntries(IMPORTS.map((kind) => [kind, check]))
  },
}

export default { meta: { name: 'rooms' }, rules: { walls } }

function mayUse(room, used) {
  if (room in ELSEWHERE) return ELSEWHERE[room].includes(used)
  return floorOf(used) < floorOf(room)
}

const floorOf = (room) => FLOORS.findIndex((floor) => floor.includes(room))

function serverFloorOf(room) {
  if (room === 'console') return Infinity
  const floor = SERVER_FLOORS.findIndex((rooms) => rooms.includes(room))
  return floor < 0 ? SERVER_FLOORS.length : floor
}

/** Nothing for the files that put the rooms together, and for tests: those use whatever they need. */
function serverRoomOf(path) {
  const [, room, ...inside] = path.split('/')
  return inside.length && room !== 'testing' && !path.endsWith('.test.ts') ? room : undefined
}

/** Nothing for files that belong to no room: the entry, the tests of the whole, the measurements. */
function roomOf(path) {
  const [top, room, ...inside] = path.split('/')
  if (top === 'server') return top
  return top === 'src' && inside.length ? room : undefined
}

function pathOf(source, file) {
  if (source.startsWith('@/')) return `src/${source.slice(2)}`
  return source.startsWith('.') ? posix.join(dirname(file), source) : source
}
