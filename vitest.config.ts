import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export default defineConfig({
  resolve: {
    alias: { '@lumet/ui': folder('./packages/ui/src'), '@': folder('./apps/desktop/renderer') },
  },
  test: {
    include: ['{packages,apps,engine}/**/*.test.{ts,tsx}', 'lint-rules/*.test.js'],
    exclude: ['**/node_modules/**', '**/dist/**'],
    setupFiles: ['tests/own-home.ts', 'tests/patience.ts'],
    testTimeout: 60_000,
    hookTimeout: 180_000,
  },
})
