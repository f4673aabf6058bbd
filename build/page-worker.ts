/*
 * Emits the page worker as a chunk of the page's own build, then completes it on disk once the
 * bundle is written. Until then a quoted placeholder stands where the release belongs: its id, the
 * files to precache and all files listed. The id is a hash over the worker and those files, so
 * changing one gives a new id.
 */
import { createHash } from 'node:crypto'
import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import type { Plugin, Rolldown } from 'vite'

const WORKER = 'sw.js'
const PLACEHOLDER = 'the-files-of-this-release'
/** Stands on the login, which may be the first thing that is opened without a network. */
const COMPANION = 'assets/skins/omni_life.png'
const ROOT_FILES = [
  'index.html',
  'skin-preview.html',
  'manifest.webmanifest',
  'first.js',
  'favicon.ico',
  'logo.png',
  'logo.svg',
]

/** Builds the page worker beside the page and writes into it which files this release has. */
export function pageWorker(): Plugin {
  let folder = ''
  return {
    name: 'hehe-page-worker',
    apply: 'build',
    config: () => ({ define: { PAGE_RELEASE: JSON.stringify(PLACEHOLDER) } }),
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir)
    },
    buildStart() {
      this.emitFile({ type: 'chunk', id: 'src/page-worker/sw.ts', fileName: WORKER })
    },
    writeBundle(_, bundle) {
      const worker = readFileSync(join(folder, WORKER), 'utf8')
      const release = JSON.stringify(describeRelease(folder, worker, filesOfConsole(bundle)))
      // Stringified twice, the release becomes a string literal holding JSON. The back-reference
      // accepts whichever quote the build chose, and the function keeps a `$` in a file name from
      // acting as a replacement pattern.
      const written = worker.replace(new RegExp(`(["'\`])${PLACEHOLDER}\\1`), () => JSON.stringify(release))
      if (written === worker) throw new Error('The page worker does not take the list of files.')
      writeFileSync(join(folder, WORKER), written)
    },
  }
}

/** What operators alone need. No phone shall fetch it in advance. */
const filesOfConsole = (bundle: Rolldown.OutputBundle) =>
  Object.values(bundle).flatMap((part) =>
    part.type === 'chunk' && part.moduleIds.some((id) => id.includes('/src/admin/'))
      ? [part.fileName, ...(part.viteMetadata?.importedCss ?? [])]
      : [],
  )

function describeRelease(folder: string, worker: string, onDemand: string[]) {
  const all = filesBelow(folder).map((path) => relative(folder, path).replaceAll('\\', '/'))
  // Sorted, since the hash below depends on the order.
  const files = all.filter((name) => /^(assets|icons)\//.test(name) || ROOT_FILES.includes(name)).sort()
  // The worker is hashed with the placeholder still in it, as the id cannot depend on itself.
  const hash = createHash('sha256').update(worker)
  for (const name of files) hash.update(name).update(readFileSync(join(folder, name)))
  return {
    id: hash.digest('hex').slice(0, 16),
    precache: files.filter(
      (name) =>
        !onDemand.includes(name) &&
        (!name.startsWith('assets/') || /^assets\/[^/]+\.(js|css)$/.test(name) || name === COMPANION),
    ),
    files,
  }
}

const filesBelow = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true }).flatMap((entry) =>
    entry.isDirectory() ? filesBelow(join(folder, entry.name)) : [join(folder, entry.name)],
  )
