/*
 * Checks which brand the environment variable selects, and the measurements of the text logo.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { LUMET_LOGO, LUMET_LOGO_HTML } from './branding'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.resetModules()
})

// `constructor` exists on every object's prototype, so it shows that only the table's own keys
// count.
test.each([
  [undefined, 'Tavrel Data Dadud'],
  ['halwick', 'Halwick'],
  ['constructor', 'Tavrel Data Dadud'],
])('a build for the brand %s runs as %s', async (id, appName) => {
  vi.stubEnv('LUMET_BRAND', id)
  // The brand is chosen while the module loads, so it must be loaded afresh.
  vi.resetModules()
  const { BRAND } = await import('./branding')
  expect(BRAND.appName).toBe(appName)
})

test('the logo is a block of five lines, and its page form has no trailing blanks', () => {
  expect(LUMET_LOGO.map((line) => line.length)).toEqual([54, 54, 54, 54, 54])
  // Four lines end in two blanks: 54 - 2 = 52.
  expect(LUMET_LOGO_HTML.split('\n').map((line) => line.length)).toEqual([54, 52, 52, 52, 52])
})
