import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll } from 'vitest'

// Every test file gets a home folder of its own, so that no test reads or writes the user's.
const home = mkdtempSync(join(tmpdir(), 'lumet-test-home-'))
process.env.HOME = home
process.env.USERPROFILE = home
for (const name of Object.keys(process.env)) {
  if (name.startsWith('LUMET_') || name.startsWith('ORVAN_')) delete process.env[name]
}

// As the first of these it runs last, once the servers of the file have ended.
beforeAll(() => () => {
  try {
    rmSync(home, { recursive: true, force: true })
  } catch {
    // A program that is just ending wrote once more: that goes with the folder of the whole run.
  }
})
