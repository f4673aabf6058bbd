import { createBook } from './book'
import { MINUTE } from './clock'
import type { Device, Page } from './device'
import type { Household } from './household'
import type { Model } from './model'
import { readLabels } from './screen'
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

  /** Takes a book into account as it is now. */
  async function takeUp(book: string) {
    const categories = await household.ask('/api/categories', book)
    const metadata = await household.ask('/api/accounts', book)
    model.books.set(book, createBook(readLabels(categories.body, metadata.body)))
    if (!books.includes(book)) books.push(book)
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
      for (const book of household.booksOwnedBy(niece)) await takeUp(book)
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
    for (const book of household.booksOwnedBy(guest)) await takeUp(book)
    await household.join("aunt's next phone", guest)
  }

  function checkDeleted() {
    const left = deletedBooks.find((book) => !household.isDeleted(book))
    if (left) throw new Error(`${left} is still there, and its owner was deleted.`)
  }

  return { takeUp, addSubAccount, deleteGuest, checkDeleted }
}
