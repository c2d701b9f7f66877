/*
 * Runs a real bash with profiles written to the home folder and checks which variables come back.
 * The second test goes through loadShellEnv, with macOS pretended, and looks at process.env. The
 * third needs no shell and checks the fallback PATH.
 */
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { loadShellEnv, readShellEnvironment, withUsualFolders } from './login-shell-environment'

test('takes the variables of the profile, however they look, and nothing that it prints', () => {
  writeFileSync(
    join(homedir(), '.bash_profile'),
    "echo GREETING=hello\nexport TWO_LINES=$'a=1\\nb=2'\nexport PAGEDEV_SERVER_URL=http://localhost\n",
  )
  // TWO_LINES holds a line break, which stays whole because the variables are separated by NUL and
  // not by lines.
  const variables = readShellEnvironment('/bin/bash')!
  expect(variables).toMatchObject({ TWO_LINES: 'a=1\nb=2', TERM: 'xterm-256color' })
  expect(variables).not.toHaveProperty('GREETING')
  expect(variables).not.toHaveProperty('PAGEDEV_SERVER_URL')
  expect(readShellEnvironment('/no/such/shell')).toBeUndefined()

  // The trap prints after the last NUL, so B is cut off, and its exit code 1 doesn't count.
  writeFileSync(join(homedir(), '.bash_profile'), "export A=1\ntrap 'echo B=2; exit 1' EXIT\n")
  expect(readShellEnvironment('/bin/bash')).toMatchObject({ A: '1' })
  // exec replaces bash before it gets to the script, so the mark is never printed.
  writeFileSync(join(homedir(), '.bash_profile'), 'exec sh\n')
  expect(readShellEnvironment('/bin/bash')).toBeUndefined()
})

test('an app from the desktop gets the PATH of the profile, one from a terminal keeps its own', () => {
  writeFileSync(join(homedir(), '.bash_profile'), 'export PATH=/of-the-profile:$PATH\n')
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  vi.stubEnv('SHELL', '/bin/bash')
  vi.stubEnv('PATH', '/usr/bin:/bin')
  vi.stubEnv('TERM', 'xterm')
  loadShellEnv()
  expect(process.env.PATH).toBe('/usr/bin:/bin')
  vi.stubEnv('TERM', undefined)
  loadShellEnv()
  expect(process.env.PATH).toMatch(/^\/of-the-profile:/)
  vi.unstubAllEnvs()
})

test('without the profile, the usual folders come first and each once', () => {
  vi.stubEnv('HOME', '/home/me')
  const path = withUsualFolders('/usr/bin:/usr/local/bin').split(':')
  // /usr/local/bin is already among the usual folders and keeps its earlier place, so only
  // /usr/bin comes after them.
  expect(path.slice(-2)).toEqual(['/home/me/.cargo/bin', '/usr/bin'])
  expect(new Set(path).size).toBe(path.length)
})
