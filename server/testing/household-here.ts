import { startHousehold } from './household'

/** A server that the page under test takes for its own. */
export async function startHouseholdHere() {
  const household = await startHousehold()
  const page = window as unknown as { happyDOM: { setURL(address: string): void } }
  page.happyDOM.setURL(household.address())
  return household
}
