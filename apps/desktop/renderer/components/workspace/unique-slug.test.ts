/*
 * Checks which free folder name is found for a workspace, with a made-up check in place of the
 * disk.
 */
import { expect, test } from 'vitest'
import { resolveUniqueSlug } from './unique-slug'

const among = (isTaken: (slug: string) => boolean) => async (slug: string) => ({
  exists: isTaken(slug),
  path: `/home/ana/workspaces/${slug}`,
})

// "sales" and "sales-remote" are taken, so numbering begins at 2; "???" leaves no usable letters
// and falls back to "remote".
test.each([
  ['Sales', ['sales', 'sales-remote'], 'sales-2'],
  ['???', [], 'remote'],
])('a workspace of a server named "%s" lies beside %s in %s', async (name, taken: string[], slug) => {
  const found = await resolveUniqueSlug(
    name,
    among((each) => taken.includes(each)),
  )
  expect(found).toEqual({ slug, path: `/home/ana/workspaces/${slug}` })
})

test('when all names are taken, the time makes one', async () => {
  const { path } = await resolveUniqueSlug(
    'Sales',
    among(() => true),
  )
  // Thirteen digits are the current time in milliseconds, put in place of the last folder name
  // tried.
  expect(path).toMatch(/^\/home\/ana\/workspaces\/sales-\d{13}$/)
})
