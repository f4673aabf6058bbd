import type { App } from './serve'

const USUAL = 2 * 60_000

/**
 * Nobody may take for ever to say what they want. The server has a limit of its own, but one for all: a large file takes
 * long over a slow line.
 */
export function endSlowRequests(app: App) {
  app.addHook('onRequest', async ({ raw, routeOptions: { config } }) => {
    const patience = config.form?.patience ?? USUAL
    const end = setTimeout(() => raw.complete || raw.destroy(), patience).unref()
    raw.once('close', () => clearTimeout(end))
  })
}
