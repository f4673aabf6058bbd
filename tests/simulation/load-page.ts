import { fileURLToPath } from 'node:url'
import { build, type Rolldown } from 'vite'

export type Application = typeof import('./page')

/** What the application finds around it in a browser, and nothing more. */
const BROWSER = [
  'AbortSignal',
  'BroadcastChannel',
  'Date',
  'IDBKeyRange',
  'Image',
  'MessageChannel',
  'clearInterval',
  'clearTimeout',
  'console',
  'crypto',
  'document',
  'fetch',
  'globalThis',
  'indexedDB',
  'localStorage',
  'location',
  'navigator',
  'performance',
  'sessionStorage',
  'setInterval',
  'setTimeout',
  'window',
] as const

export type Browser = Record<(typeof BROWSER)[number], unknown>

/** Starts the application with modules of its own, in the browser that is given. */
export type PageStarter = (browser: Browser) => Application

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Packs all that a page runs into one function, so that the next page opens in no time. */
export async function loadPage(): Promise<PageStarter> {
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
  const { code } = (built as Rolldown.RolldownOutput[])[0]!.output[0]
  // oxlint-disable-next-line no-new-func -- the code is our own
  const start = new Function(...BROWSER, `${code}\nreturn page`)
  return (browser) => start(...BROWSER.map((name) => browser[name]))
}
