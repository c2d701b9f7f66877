/*
 * Checks which uv program and which app folder end up in the environment of this process.
 */
import { relative } from 'node:path'
import { expect, test, vi } from 'vitest'
import { publishEnvironment } from './published-environment'

test('a program that the user names for Python is used, unless it is gone', () => {
  const publish = (uv: string) => {
    vi.stubEnv('LUMET_UV', uv)
    publishEnvironment({ isPackaged: false, appPath: '/nowhere', version: '1' }, '/nowhere')
    return process.env.LUMET_UV
  }
  const fromHere = relative(process.cwd(), process.execPath)
  // The relative path comes back absolute, and a bare name is kept unchecked. The last two fall
  // back to 'uv', as '/nowhere' has no bundled one.
  expect([process.execPath, fromHere, 'my-uv', '/gone/uv', ''].map(publish)).toEqual([
    process.execPath,
    process.execPath,
    'my-uv',
    'uv',
    'uv',
  ])
})

test('the engine is looked for beside the app, from wherever that is started', () => {
  publishEnvironment({ isPackaged: false, appPath: '/app', version: '1' }, '/app')
  expect(process.env.LUMET_APP_ROOT).toBe('/app')
})
