/*
 * Gathers what the cockpit tells about the running server. Address and port come from the live
 * socket and stay undefined until the app listens, since address() gives null before that. In the
 * database path the home directory is shortened to “~”.
 */
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { APP_DEFAULT_VERSION_CODE, APP_DEFAULT_VERSION_NAME } from '@/base/release'
import type { ServerFacts } from '@/protocol/console/cockpit'
import type { Household } from '../../household'
import type { App } from '../../requests/serve'

export function describeServer(app: App, { database, publicUrl }: Household): ServerFacts {
  const listening = app.server.address() as AddressInfo | null
  return {
    version_name: APP_DEFAULT_VERSION_NAME,
    version_code: APP_DEFAULT_VERSION_CODE,
    node_version: process.versions.node,
    framework: `Fastify ${app.version}`,
    database_path: database.path.replace(homedir(), '~'),
    address: listening?.address,
    port: listening?.port,
    public_url: publicUrl,
  }
}
