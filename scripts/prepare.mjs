// What `npm start` and `npm test` need before they can begin. Plain Node: it runs before anything is installed.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  accessSync,
  constants,
  existsSync,
  readFileSync,
  readdirSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Runs a command in the project, its output on our own, and gives its exit code. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  if (error) throw error
  return status ?? 1
}

/** Runs a tool of the project's own. */
export const runTool = (name, args = [], options) => run(join(root, 'node_modules/.bin', name), args, options)

/** Installs the packages that package-lock.json names, unless they stand there already. Some are built for one Node alone. */
export function installPackages() {
  const stamp = join(root, 'node_modules/.installed')
  const wanted = `${digest([join(root, 'package-lock.json')])} ${process.versions.modules}`
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  if (run('npm', ['ci', '--no-audit', '--no-fund']) !== 0) throw new Error('依赖未能安装，请检查网络后重试。')
  writeFileSync(stamp, wanted)
}

/** Builds the page and the server, unless what was built last came from the same sources. */
export function buildWhenChanged() {
  const stamp = join(root, 'dist/built-from')
  const sources = [
    'src',
    'server',
    'build',
    'public',
    'index.html',
    'skin-preview.html',
    'package-lock.json',
    ...configurations(),
  ]
  const wanted = digest(sources.flatMap((path) => filesBelow(join(root, path))))
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  for (const args of [['build'], ['build', '--config', 'vite.server.config.ts']]) {
    if (runTool('vite', [...args, '--logLevel', 'warn']) !== 0) throw new Error('页面未能构建，原因见上。')
  }
  writeFileSync(stamp, wanted)
}

/** Finds a Chromium for the tests: the one named by HEHE_BROWSER, one on the PATH, or Debian's package. */
export function findBrowser() {
  const found =
    process.env.HEHE_BROWSER || onPath(['chromium', 'chromium-browser', 'google-chrome', 'chrome'])
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    const packages = ['chromium', 'fonts-noto-cjk', 'fonts-noto-color-emoji']
    execFileSync('apt-get', ['update'], { stdio: 'inherit' })
    execFileSync('apt-get', ['install', '-y', '--no-install-recommends', ...packages], {
      stdio: 'inherit',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
    return '/usr/bin/chromium'
  }
  throw new Error('浏览器测试需要 Chromium：请安装它，或用环境变量 HEHE_BROWSER 指出它的位置。')
}

function onPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram)
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

const configurations = () => readdirSync(root).filter((name) => /^(vite.*|tsconfig)\.(ts|json)$/.test(name))

function filesBelow(path) {
  if (!existsSync(path)) return []
  if (statSync(path).isFile()) return [path]
  return readdirSync(path)
    .sort()
    .flatMap((name) => filesBelow(join(path, name)))
}

function digest(files) {
  const hash = createHash('sha256')
  for (const file of files) hash.update(file.slice(root.length)).update('\0').update(readFileSync(file))
  return hash.digest('hex')
}
