/*
 * Reads a package without the section 'wishes' while the list of known sections has it, which
 * shows that a later section may be absent.
 */
import { expect, test, vi } from 'vitest'
import { parseRecoveryPackage } from './parse-package'
import { packageText } from './test-package'

/** The application as it will be once its database has another table. */
vi.mock(import('./recovery-package'), async (load) => {
  const { SECTIONS, SECTION_KEYS, ...others } = await load()
  // FIRST_SECTIONS is left alone on purpose: a name added there would be demanded of every
  // package.
  const later = { SECTIONS: [...SECTIONS, 'wishes'], SECTION_KEYS: { ...SECTION_KEYS, wishes: ['id'] } }
  return { ...others, ...(later as object) }
})

test('a package that is older than a table can still be read', async () => {
  const text = await packageText()
  expect(text).not.toContain('wishes')
  expect((await parseRecoveryPackage(text)).data.transactions).toHaveLength(2)
})
