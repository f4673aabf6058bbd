import { createBook } from './book'
import type { Household } from './household'
import type { Model } from './model'
import { readLabels } from './screen'

/** From now on the model follows a book, which is still as the server has made it. */
export async function takeUpBook(household: Household, model: Model, id: string) {
  const categories = await household.ask('/api/categories', id)
  const accounts = await household.ask('/api/accounts', id)
  model.books.set(id, createBook(readLabels(categories.body, accounts.body)))
}
