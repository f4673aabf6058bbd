import { fileURLToPath } from 'node:url'
import { build, type Rolldown } from 'vite'

export type Application = typeof import('./page')

/** Starts the application's modules anew, with these things of the browser in place of the process's own. */
export type PageStarter = (browser: object) => Application

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Packs what a page runs into one function, so that every page has modules of its own and opens in no time. */
export async function loadPage(browserNames: string[]): Promise<PageStarter> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': here('../../src') } },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      minify: false,
      target: 'es2022',
      lib: { entry: here('./page.ts'), formats: ['iife'], name: 'page' },
    },
  })
  const [{ output }] = built as Rolldown.RolldownOutput[]
  const start = new Function(...browserNames, `${output[0].code}\nreturn page`)
  return (browser) => start(...browserNames.map((name) => browser[name as keyof typeof browser]))
}
