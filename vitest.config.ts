import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

// Unit tests run on Node with real SQLite; files named *.browser.test.ts drive a real headless browser and
// take turns, so that a loaded machine does not stretch their waits.
export default defineConfig({
  test: {
    projects: [
      {
        plugins: [react()],
        test: {
          name: 'unit',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['node_modules', 'build', '**/*.browser.test.ts'],
          // Tests of locks start processes, which takes long on a busy machine.
          testTimeout: 120_000,
        },
      },
      {
        test: {
          name: 'browser',
          include: ['**/*.browser.test.ts'],
          exclude: ['node_modules', 'build'],
          setupFiles: ['test/support/explainLoneTest.ts'],
          fileParallelism: false,
          // A journey of ten seconds takes a minute beside other work.
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
    ],
  },
})
