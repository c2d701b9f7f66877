/*
 * Checks which links lead to an address, which to a file without its line or heading, and which
 * nowhere.
 */
import { expect, it } from 'vitest'
import { linkTarget } from './link-target'

// The lone % in "/tmp/100%.csv" cannot be decoded, so that path stays as written.
it.each([
  ['https://a.test/x?y=1#z', 'url', 'https://a.test/x?y=1#z'],
  ['mailto:a@b.test', 'url', 'mailto:a@b.test'],
  ['src/a%20b.ts', 'file', 'src/a b.ts'],
  ['report.py:42:7', 'file', 'report.py'],
  ['/tmp/100%.csv#L3-L9', 'file', '/tmp/100%.csv'],
  ['docs/guide.md#setup', 'file', 'docs/guide.md'],
  ['notes.old#2.md', 'file', 'notes.old#2.md'],
  ['Makefile#L3', 'file', 'Makefile'],
  ['file:///tmp/a%20b.md', 'file', '/tmp/a b.md'],
  ['C:\\data\\a.csv', 'file', 'C:\\data\\a.csv'],
])('leads %s to a %s', (href, kind, target) => {
  expect(linkTarget(href)).toEqual({ kind, target })
})

// Blanks are trimmed before the scheme is tested, and its case is ignored.
it.each(['javascript:alert(1)', ' JavaScript:x', 'data:text/html,x', '#part', ''])(
  'leads %j nowhere',
  (href) => {
    expect(linkTarget(href)).toBeUndefined()
  },
)
