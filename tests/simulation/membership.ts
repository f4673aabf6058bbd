import type { SettlementReport } from '@/protocol/settlement'
import type { Accounts, Person } from './accounts'
import type { Console } from './console'
import type { Page } from './device'
import type { Server } from './server'
import type { World } from './world'

export type Right = 'add' | 'edit' | 'delete'
export type Rights = Record<Right, boolean>

interface Member {
  role: string
  can_add: number
  can_edit: number
  can_delete: number
}

export type Memberships = ReturnType<typeof createMemberships>

/** Who is in which book, and what they may do there. One book is shared by its owner with somebody else, who comes and goes. */
export function createMemberships(
  { chance, story }: World,
  server: Server,
  operator: Console,
  { people, askAs, isBanned }: Accounts,
  owner: Person,
  guest: Person,
) {
  let shared = ''

  /** Asks the server itself, past the line, as somebody who is in the book. */
  const get = (path: string, book: string) =>
    askAs(
      people.find((person) => rightsOf(person, book))!,
      'GET',
      path,
    )

  async function ask(path: string, book: string) {
    const { headers, body } = await get(`${path}?book_id=${book}`, book)
    return { headers, body: JSON.parse(body) }
  }

  const settlement = async (book: string, month: string): Promise<SettlementReport> =>
    JSON.parse((await get(`/api/books/${book}/settlement?month=${month}`, book)).body)

  /** What a member may do at this moment; nothing for whoever is none. */
  function rightsOf({ user }: Person, book: string): Rights | undefined {
    const member = server.read<Member>(
      'SELECT * FROM members WHERE user_id = ? AND book_id = ? AND left_at IS NULL',
      user.id,
      book,
    )
    if (!member) return undefined
    const may = (isAllowed: number) =>
      member.role === 'owner' || (member.role !== 'viewer' && isAllowed === 1)
    return { add: may(member.can_add), edit: may(member.can_edit), delete: may(member.can_delete) }
  }

  const bookOfDraft = (id: string) =>
    server.read<{ book_id: string }>('SELECT book_id FROM ai_drafts WHERE id = ?', id)?.book_id

  const wasCleared = (thing: string) =>
    server.read('SELECT 1 FROM changes WHERE is_cleared AND ? IN (entity_id, batch_id)', thing) !== undefined

  const booksOwnedBy = ({ user }: Person) =>
    server
      .list<{ book_id: string }>(`SELECT book_id FROM members WHERE role = 'owner' AND user_id = ?`, user.id)
      .map(({ book_id }) => book_id)

  const isDeleted = (book: string) => !server.read('SELECT 1 FROM books WHERE id = ?', book)

  async function removeFromConsole(person: Person, book: string) {
    story.tell(person.name, 'is removed from', book, 'from the console')
    await operator.ask('DELETE', `/api/admin/books/${book}/members/${person.user.id}`)
  }

  const isShared = () => rightsOf(guest, shared) !== undefined

  async function newCode(): Promise<string> {
    const invitation = { default_role: 'editor', is_settlement_participant: 1, max_uses: 10, expire_days: 7 }
    const { body } = await askAs(owner, 'POST', `/api/books/${shared}/invitations`, invitation)
    return JSON.parse(body).invite_code
  }

  async function share(book: string) {
    shared = book
    await askAs(guest, 'POST', '/api/books/join', { invite_code: await newCode(), member_alias: guest.name })
  }

  /** The server may have forgotten that the guest had joined. */
  async function inviteAgain() {
    if (isShared()) return
    story.tell(guest.name, 'is invited again to', shared)
    await share(shared)
  }

  /** The guest leaves by themselves, or comes with a new code. With a bad line they may have to try again. */
  async function comeOrGo(pages: Page[]) {
    const { app, device } = pages.find((page) => page.device.owner === guest)!
    if (isShared()) {
      if (chance.happens(0.8)) return
      story.tell(guest.name, 'leaves', shared)
      app.leaveFamilyBook(shared).catch((error) => story.tell(device.name, 'could not leave:', error))
      return
    }
    story.tell(guest.name, 'is invited to', shared)
    app
      .joinFamilyBook(await newCode(), guest.name)
      .catch((error) => story.tell(device.name, 'could not join:', error))
  }

  async function remove() {
    if (!isShared()) return
    const isByFamily = !isBanned(owner) && chance.happens(0.5)
    if (!isByFamily) return removeFromConsole(guest, shared)
    story.tell(guest.name, 'is removed from', shared)
    await askAs(owner, 'DELETE', `/api/books/${shared}/members/${guest.user.id}`)
  }

  /** Their devices hear of it from the book. */
  async function changeRights() {
    if (!isShared()) return
    const may = () => Number(chance.happens(0.7))
    await operator.ask('POST', `/api/admin/books/${shared}/members`, {
      user_id: guest.user.id,
      role: chance.pick(['editor', 'editor', 'admin', 'viewer']),
      can_add: may(),
      can_edit: may(),
      can_delete: may(),
      can_export: may(),
    })
    story.tell(guest.name, 'now has the rights', rightsOf(guest, shared))
  }

  return {
    owner,
    guest,
    sharedBook: () => shared,
    isServerRunning: server.isRunning,
    get,
    ask,
    settlement,
    bookOfDraft,
    wasCleared,
    rightsOf,
    isShared,
    booksOwnedBy,
    isDeleted,
    removeFromConsole,
    comeOrGo,
    remove,
    changeRights,
    share,
    inviteAgain,
  }
}
