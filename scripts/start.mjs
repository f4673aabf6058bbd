/*
 * Brings packages and build up to date, then runs the built server as a child, passing stop
 * signals down to it and its exit code back.
 */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { buildWhenChanged, installPackages, root } from './prepare.mjs'

try {
  installPackages()
  buildWhenChanged()
} catch (error) {
  console.error(error.message)
  process.exit(1)
}

const server = spawn(process.execPath, [join(root, 'dist/server/main.js')], { stdio: 'inherit' })
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => server.kill(signal))
server.on('exit', (code) => process.exit(code ?? 0))
