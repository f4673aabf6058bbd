import type { Console } from './console'
import type { Reply, Request, Server } from './server'
import type { World } from './world'

const PASSWORD = '桂花载酒-2027'

export interface Person {
  name: string
  phone: string
  password: string
  user: { id: string }
}

export type Accounts = ReturnType<typeof createAccounts>

/** The accounts of the family, and what the operator does with them. */
export function createAccounts({ chance, clock, during, story }: World, server: Server, operator: Console) {
  const people: Person[] = []
  const logins = new Map<string, Person>()
  /** By an operator. */
  const ended = new Set<string>()

  async function post(path: string, body: object): Promise<Reply> {
    const headers = { 'content-type': 'application/json' }
    return (await server.answer({ method: 'POST', path, headers, body: JSON.stringify(body) }))!
  }

  /** Also again, by whoever was deleted. */
  async function signUp(person: Person) {
    const { phone } = person
    const { status, body } = await post('/api/auth/register', { phone, password: PASSWORD })
    if (status !== 200) throw new Error(`${person.name} signs up and hears ${body}`)
    Object.assign(person, { password: PASSWORD, user: JSON.parse(body).user })
    people.push(person)
  }

  async function register(name: string, phone: string): Promise<Person> {
    const person = { name, phone, password: '', user: { id: '' } }
    await signUp(person)
    return person
  }

  const statusOf = ({ user }: Person) =>
    server.read<{ status: number }>('SELECT status FROM users WHERE id = ?', user.id)!.status

  const isBanned = (person: Person) => statusOf(person) !== 1

  /** Each time a new login, since signing out ends the old one. The banned have none. */
  async function logIn(person: Person): Promise<string | undefined> {
    const isWelcome = !isBanned(person)
    const { phone: username, password } = person
    const { status, body } = await post('/api/auth/login', { username, password })
    if (status !== (isWelcome ? 200 : 403)) throw new Error(`${person.name} signs in and hears ${body}`)
    if (!isWelcome) return undefined
    const { token } = JSON.parse(body)
    logins.set(token, person)
    return token
  }

  function endLogins(person: Person) {
    for (const [token, owner] of logins) if (owner === person) ended.add(token)
  }

  /** Whether a request comes with a login that an operator has ended. Everybody hears whether the server is there. */
  const comesTooLate = ({ path, headers: { authorization = '' } }: Request) =>
    path !== '/api/health' && ended.has(authorization.replace('Bearer ', ''))

  /** As somebody, past the line and also past a ban: nobody else is heard meanwhile. */
  async function askAs(person: Person, method: string, path: string, body?: object): Promise<Reply> {
    const status = statusOf(person)
    const setStatus = (value: number) =>
      server.write('UPDATE users SET status = ? WHERE id = ?', value, person.user.id)
    const authorization = `Bearer ${server.signIn(person.user.id)}`
    const headers = { authorization, 'content-type': 'application/json' }
    if (status !== 1) setStatus(1)
    try {
      return (await server.answer({ method, path, headers, body: body && JSON.stringify(body) }))!
    } finally {
      if (status !== 1) setStatus(status)
    }
  }

  /** A login that writes into the book of a main account. */
  async function addSubAccount(main: Person, name: string, username: string): Promise<Person> {
    story.tell(name, 'gets a login that belongs to', main.name)
    const account = { parent_user_id: main.user.id, username, password: PASSWORD, nickname: name }
    await operator.ask('POST', '/api/admin/sub-accounts', account)
    const user = server.read<{ id: string }>('SELECT id FROM users WHERE phone = ?', username)!
    const person = { name, phone: username, password: PASSWORD, user: { id: user.id } }
    people.push(person)
    return person
  }

  const askToDelete = ({ user }: Person, expected: number) =>
    operator.ask('DELETE', `/api/admin/users/${user.id}?confirm_text=confirm&purge=true`, {}, expected)

  /** Whoever shares a book of their own can't be deleted. */
  async function refuseToDelete(person: Person) {
    story.tell(person.name, 'is not deleted, since others write in their book')
    await askToDelete(person, 409)
  }

  /** With all that is theirs: the server goes on with that after its answer. */
  async function deletePerson(person: Person) {
    story.tell(person.name, 'is deleted')
    const cleared = during(server.erased())
    await askToDelete(person, 200)
    people.splice(people.indexOf(person), 1)
    endLogins(person)
    await clock.wait(cleared)
  }

  async function ban(person: Person) {
    if (isBanned(person)) return
    story.tell(person.name, 'is banned')
    await operator.ask('POST', `/api/admin/users/${person.user.id}/status`, { status: 0 })
    endLogins(person)
    await logIn(person)
  }

  async function liftBans() {
    for (const person of people.filter(isBanned)) {
      story.tell(person.name, 'is no longer banned')
      await operator.ask('POST', `/api/admin/users/${person.user.id}/status`, { status: 1 })
    }
  }

  async function resetPassword(person: Person) {
    story.tell(person.name, 'gets a new password')
    person.password = `${PASSWORD}-${chance.between(1_000, 9_999)}`
    const reset = { new_password: person.password }
    await operator.ask('POST', `/api/admin/users/${person.user.id}/reset-password`, reset)
    endLogins(person)
  }

  /** Gives a function for when the server has gone back to this moment: it knows the passwords and logins of then. */
  function remember() {
    const passwords = new Map(people.map((person) => [person, person.password]))
    return async () => {
      for (const [person, password] of passwords) person.password = password
      ended.clear()
      await liftBans()
    }
  }

  return {
    people,
    register,
    signUp,
    addSubAccount,
    refuseToDelete,
    deletePerson,
    isBanned,
    logIn,
    comesTooLate,
    askAs,
    ban,
    liftBans,
    resetPassword,
    remember,
  }
}
