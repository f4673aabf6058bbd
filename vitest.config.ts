import { defineConfig, mergeConfig } from 'vitest/config'
import viteConfig from './vite.config.ts'

export default mergeConfig(
  viteConfig,
  defineConfig({
    test: {
      // Passwords are slow on purpose, and some machines are, too.
      testTimeout: 30_000,
      projects: [
        {
          extends: true,
          test: {
            name: 'page',
            include: ['src/**/*.test.ts'],
            exclude: ['src/{ledger,protocol}/**'],
            environment: 'happy-dom',
            setupFiles: ['./tests/unit-setup.ts'],
          },
        },
        // The rules know no page, and need none.
        {
          extends: true,
          test: { name: 'ledger', include: ['src/{ledger,protocol}/**/*.test.ts'], environment: 'node' },
        },
        { extends: true, test: { name: 'server', include: ['server/**/*.test.ts'], environment: 'node' } },
        { extends: true, test: { name: 'simulation', include: ['tests/simulation/*.test.ts'] } },
      ],
    },
  }),
)
