/*
 * Makes the first rename fail with EPERM, as for a file held open by another program, and expects
 * both the sync and the async replacement to try again until the new text stands in the old place.
 */
import { mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { replaceFile, replaceFileSync } from './replace-file'

// Spying keeps the real functions, so a rename truly moves the file once its queued failures are
// used up.
vi.mock('node:fs', { spy: true })
vi.mock('node:fs/promises', { spy: true })

test('a file that a virus scanner looks at is replaced as soon as that has ended', async () => {
  const folder = mkdtempSync(join(homedir(), 'replace-'))
  const [from, to] = [join(folder, 'new'), join(folder, 'old')]
  const held = Object.assign(new Error('held'), { code: 'EPERM' })
  for (const [text, replace] of Object.entries({ sync: replaceFileSync, async: replaceFile })) {
    writeFileSync(from, text)
    vi.mocked(renameSync).mockImplementationOnce(() => {
      throw held
    })
    // The sync pass never uses this rejection, so the async pass fails twice before it succeeds.
    vi.mocked(rename).mockRejectedValueOnce(held)
    await replace(from, to)
    expect(readFileSync(to, 'utf8')).toBe(text)
  }
})
