/*
 * Checks withoutOtherFolder against a hand-made direnv state, packed with zlib and base64url as
 * the code unpacks it.
 */
import { mkdtempSync, symlinkSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { withoutOtherFolder } from './direnv'

test('variables that direnv has loaded for one folder stay out of others', () => {
  const difference = { p: { PATH: '/bin' }, n: { PATH: '/shop/bin:/bin', DATABASE_URL: 'shop' } }
  const DIRENV_DIFF = deflateSync(JSON.stringify(difference)).toString('base64url')
  const shop = mkdtempSync(join(homedir(), 'shop-'))
  symlinkSync(shop, `${shop}-link`)
  const env = {
    ...difference.n,
    PATH: '/app/tools:/shop/bin:/bin',
    HOME: '/home/me',
    DIRENV_DIR: `-${shop}`,
    DIRENV_DIFF,
  }
  // Reached through a link, it is still the same folder, so the very same object comes back.
  expect(withoutOtherFolder(env, `${shop}-link/src`)).toBe(env)
  // A shared beginning of the name doesn't make it a subfolder.
  expect(withoutOtherFolder(env, `${shop}-2`)).toEqual({ HOME: '/home/me', PATH: '/app/tools:/bin' })
})
