import { readFileSync, readdirSync } from 'node:fs'
import { defineConfig, mergeConfig } from 'vitest/config'
import viteConfig from './vite.config.ts'

/** Set while the tests tell which of them look at the device's clock. */
const watch = process.env.HEHE_CLOCK_NOTES ? ['./tests/device-clock.ts'] : []

/** Tests of the server that put doubles in place of modules, which nobody else may meet. */
const withDoubles = readdirSync('server', { recursive: true, encoding: 'utf8' })
  .map((name) => `server/${name}`)
  .filter((path) => path.endsWith('.test.ts') && readFileSync(path, 'utf8').includes('vi.mock('))

const onNode = (name: string, include: string[], exclude: string[] = []) => ({
  extends: true as const,
  test: { name, include, exclude, setupFiles: ['./tests/put-back.ts'], isolate: false },
})

export default mergeConfig(
  viteConfig,
  defineConfig({
    test: {
      // Passwords are slow on purpose, and some machines are, too.
      testTimeout: 30_000,
      setupFiles: ['./tests/patience.ts', ...watch],
      projects: [
        {
          extends: true,
          test: {
            name: 'page',
            include: ['src/**/*.test.ts'],
            exclude: ['src/{base,ledger,protocol}/**'],
            environment: 'happy-dom',
            setupFiles: ['./tests/unit-setup.ts'],
          },
        },
        // The rules know no page, and need none. Their files and the server's share a world, which is quicker.
        onNode('ledger', ['src/{base,ledger,protocol}/**/*.test.ts']),
        onNode('server', ['server/**/*.test.ts'], withDoubles),
        // These take longest. Projects begin in the order of their names, so that nobody waits for them at the end.
        {
          extends: true,
          test: { name: 'alone', include: [...withDoubles, 'tests/simulation/*.test.ts'] },
        },
      ],
    },
  }),
)
