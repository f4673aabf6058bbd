import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { compressedFiles } from './build/compressed-files.ts'
import { pageWorker } from './build/page-worker.ts'

/** While the page is served from its sources. */
const FROM_SERVER = ['/api', '/entrance-secret-key', '/admin-console/exit']

export default defineConfig({
  plugins: [vue(), tailwindcss(), pageWorker(), compressedFiles()],
  // Our components need no options.
  define: { __VUE_OPTIONS_API__: false },
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: {
    outDir: 'dist/page',
    emptyOutDir: true,
    target: 'es2022',
    rolldownOptions: {
      input: ['index.html', 'skin-preview.html'],
      output: {
        // Both pages begin with the same two files; left to itself, the build would make a hundred of them. The page's worker
        // stands alone.
        codeSplitting: {
          groups: [
            { name: 'vue', test: /node_modules[\\/]@vue/, priority: 1 },
            { name: 'main', tags: ['$initial'], test: /^(?!.*page-worker[\\/])/ },
          ],
        },
        // Most of Vue runs at once: read whole in the background, it need not be read again function by function.
        postBanner: ({ name }) => (name === 'vue' ? '//# allFunctionsCalledOnLoad' : ''),
      },
    },
  },
  server: { proxy: Object.fromEntries(FROM_SERVER.map((path) => [path, 'http://127.0.0.1:8008'])) },
})
