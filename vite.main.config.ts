import { resolve } from 'node:path'
import { defineConfig } from 'vite'

/** The main process and the command line. Packages stay outside and load from node_modules when first used. */
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'build/main',
    emptyOutDir: false,
    target: 'node26',
    minify: false,
    reportCompressedSize: false,
    rolldownOptions: {
      input: {
        start: resolve(import.meta.dirname, 'main/start.ts'),
        zelkacc: resolve(import.meta.dirname, 'main/installedShellEntry.ts'),
        shell: resolve(import.meta.dirname, 'main/installedInteractiveShellEntry.ts'),
      },
    },
  },
})
