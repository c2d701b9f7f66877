/*
 * Feeds `nameUploadSite` requests for the browser tool and looks at the `toolInput` that comes
 * back: `site` names where the files go, and `links` shows where symbolic links lead. Two fake
 * windows stand for the open pages, of which only `b2` belongs to the session that asks.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { mkdtempSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ManagedSession } from '../managed-session'
import { nameUploadSite } from './browser-control'
import type { BrowserPaneManager } from './browser-pane-manager'

test('who is asked about an upload is told which site gets which file', () => {
  const windows = [
    { id: 'b1', url: 'https://bank.test/', boundSessionId: 'two' },
    { id: 'b2', url: 'https://paper.test:8443/letters?id=1', boundSessionId: 'one' },
  ] as BrowserInstanceInfo[]
  const isOfOtherSite = (id: string, ref: string) => id === 'b2' && ref === '@e7'
  const browserPanes = { listInstances: () => windows, isOfOtherSite } as BrowserPaneManager
  // Each request brings a `site` of its own, which must never survive: it is replaced by that of
  // the session's window, or dropped.
  const ask = (command: string | string[], toolName = 'mcp__session__browser_tool') =>
    nameUploadSite({ browserPanes }, { id: 'one' } as ManagedSession, {
      toolName,
      toolInput: { command, site: 'https://bank.test' },
      requestId: 'r',
      description: '',
      type: 'mcp_mutation',
    }).toolInput
  const name = (...call: Parameters<typeof ask>) => ask(...call)?.site
  // Only the origin is named: the port stays, the path and the query go.
  expect(name('upload @e5 /notes.txt')).toBe('https://paper.test:8443')
  expect(name(['upload', '@e5', '/my notes.txt'])).toBe('https://paper.test:8443')
  // It goes to an advertisement in the page, on in the other window, or to another page.
  expect(name('upload @e7 /notes.txt')).toBeUndefined()
  expect(name('focus b1; upload @e5 /notes.txt')).toBeUndefined()
  expect(name('evaluate location = "//other.test"; upload @e5 /notes.txt')).toBeUndefined()
  expect(name('upload @e5 /notes.txt', 'mcp__other__browser_tool')).toBeUndefined()

  // The temporary folder may itself lie behind a link, as on macOS, and then the plain letter
  // would count as a link, too.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'upload-')))
  const [letter, link] = [join(folder, 'private letter.txt'), join(folder, 'cv.pdf')]
  writeFileSync(letter, '')
  symlinkSync(letter, link)
  expect(ask(`upload @e5 "${letter}" ${link}`)?.links).toBe(`${link} → ${letter}`)
  expect(ask(['upload', '@e5', letter])).not.toHaveProperty('links')
  expect(ask(['upload', '@e5', 5] as never)).not.toHaveProperty('links')
})
