import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'

const TEXTS = /\.(html|js|css|svg|json|webmanifest)$/

/** Lays compressed copies beside the page's texts, so that the server need not compress them for every visit. */
export function compressedFiles(): Plugin {
  let folder = ''
  return {
    name: 'hehe-compressed-files',
    apply: 'build',
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir)
    },
    // When all else is written: the page worker lists the files of a release, and these are none of them.
    writeBundle: {
      order: 'post',
      sequential: true,
      handler() {
        const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
        for (const name of names.filter((each) => TEXTS.test(each))) {
          const path = join(folder, name)
          const text = readFileSync(path)
          writeFileSync(`${path}.br`, brotliCompressSync(text))
          writeFileSync(`${path}.gz`, gzipSync(text, { level: 9 }))
        }
      },
    },
  }
}
