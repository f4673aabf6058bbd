/*
 * Prepares packages and build before running the built operator; its result becomes the exit code,
 * or 1 after an error.
 */
import { join } from 'node:path'
import { buildWhenChanged, installPackages, root, run } from './prepare.mjs'

try {
  installPackages()
  buildWhenChanged()
  process.exitCode = run(process.execPath, [join(root, 'dist/server/operator.js')])
} catch (error) {
  console.error(error.message)
  process.exitCode = 1
}
