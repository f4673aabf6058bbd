import type { Person } from './accounts'
import { MINUTE } from './clock'
import type { Device, Page } from './device'
import type { Household } from './household'
import type { Model } from './model'
import { takeUpBook } from './take-up-book'
import type { World } from './world'

/** The guest is deleted, who shares books with others, and somebody else gets their number. */
export function createDeletions(
  { chance, clock }: World,
  household: Household,
  model: Model,
  record: (page: Page) => Promise<unknown>,
) {
  const { accounts, books, devices, guest, owner, strayDevices } = household
  const deletedBooks: string[] = []

  /** They are new to the server, too. */
  async function takeUpBooksOf(person: Person) {
    for (const book of household.booksOwnedBy(person)) {
      await takeUpBook(household, model, book)
      books.push(book)
    }
  }

  /** Another login writes into the guest's own book. */
  async function addSubAccount() {
    if (accounts.people.length > 2 || deletedBooks.length || accounts.isBanned(guest)) return
    const niece = await accounts.addSubAccount(guest, '表妹', 'biaomei')
    await household.join("niece's phone", niece)
  }

  async function deleteGuest() {
    if (deletedBooks.length) return
    if (household.isShared()) await accounts.refuseToDelete(owner)
    const own = household.booksOwnedBy(guest)
    const niece = accounts.people.find((person) => person !== owner && person !== guest)
    if (niece) {
      await accounts.refuseToDelete(guest)
      if (chance.happens(0.5)) await recordOffline(devices.find((device) => device.owner === niece)!)
      for (const book of own) await household.removeFromConsole(niece, book)
      await takeUpBooksOf(niece)
    }
    // Nothing that they had asked for is still under way when they are deleted.
    await accounts.ban(guest)
    await clock.pass(3 * MINUTE)
    await accounts.deletePerson(guest)
    deletedBooks.push(...own)
    for (const book of own) books.splice(books.indexOf(book), 1)
    for (const device of devices.filter(({ owner: person }) => person === guest)) {
      devices.splice(devices.indexOf(device), 1)
      strayDevices.push(device)
    }
    await welcomeNext()
  }

  /** Whoever has no network hears of all this only when the book is gone. */
  async function recordOffline(device: Device) {
    household.setOnline(device, false)
    await record([...device.pages][0]!)
  }

  /** The number is free. Whoever has it now finds nothing of what was there. */
  async function welcomeNext() {
    await accounts.signUp(guest)
    await takeUpBooksOf(guest)
    await household.join("aunt's next phone", guest)
  }

  function checkDeleted() {
    const left = deletedBooks.find((book) => !household.isDeleted(book))
    if (left) throw new Error(`${left} is still there, and its owner was deleted.`)
  }

  return { addSubAccount, deleteGuest, checkDeleted }
}
