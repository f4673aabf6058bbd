import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'

export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  publicDir: false,
  // It comes in hundreds of files. One file starts in a third of the time.
  ssr: { noExternal: ['typebox'] },
  build: {
    ssr: true,
    rollupOptions: { input: ['server/main.ts', 'server/operator.ts'] },
    outDir: 'dist/server',
    emptyOutDir: true,
    target: 'node20',
  },
})
