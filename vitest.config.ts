import { readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What touches the disk, the home folder, other programs or the switches of its process. */
const MACHINE =
  /node:fs|node:dns|homedir|tmpdir|child_process|LUMET_CONFIG|saveConfig|WsRpcServer|createTestContext|createHandlerCalls|startServer|startSessionServer|open(App|Gallery)Page|startWholeApp|scoped-logger|performance-tracing/

/** What starts the programs and pages as they are built. */
const BUILT =
  /tests\/(running-server|server-program|engine-program|whole-app|browser|trial)|fixtures\/session-server|build\/main/

/** These tests share their processes: a process of its own takes longer than most of them. */
const files = ['packages', 'apps', 'engine', 'engine-channels', 'scripts']
  .flatMap((top) =>
    readdirSync(folder(top), { recursive: true, encoding: 'utf8' }).map((path) => `${top}/${path}`),
  )
  .filter((path) => /\.test\.tsx?$/.test(path) && !/node_modules|\bdist\b/.test(path))
  .map((path) => ({ path, text: readFileSync(folder(path), 'utf8') }))
const pathsOf = (isMeant: (text: string) => boolean) =>
  files.filter(({ text }) => isMeant(text)).map(({ path }) => path)
const built = pathsOf((text) => BUILT.test(text))
const pure = pathsOf((text) => !MACHINE.test(text) && !BUILT.test(text))

const temporaryFolder = join(tmpdir(), `lumet-tests-${process.pid}`)

export default defineConfig({
  resolve: {
    alias: { '@lumet/ui': folder('./packages/ui/src'), '@': folder('./apps/desktop/renderer') },
  },
  test: {
    projects: [
      {
        extends: true,
        test: { name: 'pure', isolate: false, include: pure, setupFiles: 'tests/shared-process.ts' },
      },
      {
        extends: true,
        test: {
          name: 'machine',
          include: [
            '{packages,apps,engine,engine-channels,scripts}/**/*.test.{ts,tsx}',
            'lint-rules/*.test.js',
          ],
          exclude: ['**/node_modules/**', '**/dist/**', ...pure, ...built],
        },
      },
      {
        extends: true,
        test: { name: 'built', include: built, globalSetup: 'tests/build-programs.ts' },
      },
    ],
    env: { TMPDIR: temporaryFolder, TEMP: temporaryFolder, TMP: temporaryFolder },
    globalSetup: 'tests/temporary-folder.ts',
    setupFiles: ['tests/own-home.ts', 'tests/patience.ts'],
    // Only a hang should end a test: beside other work the longest takes five times as long.
    testTimeout: 180_000,
    expect: { poll: { timeout: 60_000 } },
    hookTimeout: 180_000,
  },
})
