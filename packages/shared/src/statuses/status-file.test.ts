/*
 * Runs the status file and icon functions against a real temporary folder, made anew for each
 * test. Results are checked on disk as well as in return values. The console is silenced by spies,
 * which also let a test count the warnings, and the download test fetches from a local HTTP
 * server.
 */
import { createServer, type Server } from 'node:http'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDefaultStatusConfig } from './default-statuses'
import { listStatuses, loadStatusConfig, saveStatusConfig, validateSessionStatus } from './status-file'
import { downloadStatusIcon, findStatusIcon, statusNeedsIconDownload } from './status-icons'

const warn = vi.spyOn(console, 'warn')
const error = vi.spyOn(console, 'error')
let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'statuses-'))
  // The reset drops earlier calls and the silent implementation with them, so that has to be put
  // back each time.
  warn.mockReset().mockImplementation(() => {})
  error.mockReset().mockImplementation(() => {})
})
afterEach(() => rmSync(root, { recursive: true }))

const file = () => join(root, 'statuses/config.json')
const write = (text: string) => {
  mkdirSync(join(root, 'statuses'), { recursive: true })
  writeFileSync(file(), text)
}
/**
 * With isFixed set, such an entry can stand for a required status. It has no isDefault, which the
 * check of the file doesn't ask for.
 */
const fixed = (id: string, order: number, more = {}) => ({
  id,
  label: id,
  category: 'open',
  isFixed: true,
  order,
  ...more,
})

test('a workspace without a status file shows the default list and gets the built-in icons', () => {
  expect(listStatuses(root).map((status) => status.id)).toEqual([
    'backlog',
    'todo',
    'needs-review',
    'done',
    'cancelled',
  ])
  // Listing writes the icons but not the list: the defaults stay in memory until something is
  // saved.
  expect(existsSync(file())).toBe(false)
  // Six drawings for five statuses, as "in-progress" has an icon without being a default status.
  expect(readdirSync(join(root, 'statuses/icons'))).toHaveLength(6)
  // Making the icons folder would create this missing root as well, so the load has to stop before
  // that.
  const away = join(root, 'away')
  expect(listStatuses(away)).toHaveLength(5)
  expect(existsSync(away)).toBe(false)
})

test('a usable file is given back whole, with old colours converted', () => {
  const config = {
    version: 1,
    mine: 7,
    statuses: [fixed('done', 3), fixed('todo', 1, { color: 'text-error' }), fixed('cancelled', 1)],
  }
  write(JSON.stringify(config))
  // Changed only after the old colour is on disk, so that the object now serves as the expected
  // result of the load and of the file written back.
  Object.assign(config.statuses[1]!, { color: 'destructive' })
  expect(loadStatusConfig(root)).toEqual(config)
  expect(JSON.parse(readFileSync(file(), 'utf8'))).toEqual(config)
  expect(listStatuses(root).map((status) => status.id)).toEqual(['todo', 'cancelled', 'done'])
})

// Broken JSON, an entry that is null, and a list that lacks the required "cancelled".
test.each([
  '{"statuses": [',
  '{"statuses":[null]}',
  JSON.stringify({ statuses: [fixed('todo', 0), fixed('done', 1)] }),
])('the file %s is not used, and is kept when another is saved', (damaged) => {
  write(damaged)
  expect(loadStatusConfig(root)).toEqual(getDefaultStatusConfig())
  expect(readFileSync(file(), 'utf8')).toBe(damaged)
  saveStatusConfig(root, getDefaultStatusConfig())
  // Found by the start of its name, so the test doesn't depend on how the copy's name ends.
  const kept = readdirSync(join(root, 'statuses')).filter((name) => name.startsWith('config.json.damaged'))
  expect(kept.map((name) => readFileSync(join(root, 'statuses', name), 'utf8'))).toEqual([damaged])
})

test('a session whose status is gone falls back, and says so', () => {
  expect(validateSessionStatus(root, 'done')).toBe('done')
  expect(validateSessionStatus(root, undefined)).toBe('todo')
  expect(warn).not.toHaveBeenCalled()
  expect(validateSessionStatus(root, 'in-progress')).toBe('todo')
  expect(warn).toHaveBeenCalledOnce()
})

test('a downloaded icon replaces the others of its status', async () => {
  const server: Server = createServer((request, response) => {
    response.writeHead(request.url === '/icon' ? 200 : 404, { 'content-type': 'image/png' }).end('image')
  })
  // Port 0 lets the system choose a free one, which is read from the address below.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  try {
    loadStatusConfig(root)
    const icons = join(root, 'statuses/icons')
    expect(statusNeedsIconDownload(root, { id: 'todo', icon: url })).toBe(false)
    expect(statusNeedsIconDownload(root, { id: 'review', icon: url })).toBe(true)

    writeFileSync(join(icons, 'review.svg'), '<svg/>')
    // A failed download must leave the icon that is there.
    expect(await downloadStatusIcon(root, 'review', `${url}/none`)).toBeNull()
    expect(findStatusIcon(root, 'review')).toBe(join(icons, 'review.svg'))
    expect(await downloadStatusIcon(root, 'review', `${url}/icon`)).toBe(join(icons, 'review.png'))
    expect(findStatusIcon(root, 'review')).toBe(join(icons, 'review.png'))

    expect(await downloadStatusIcon(root, '../../escaped', `${url}/icon`)).toBeNull()
    // The six built-in icons and review.png: the old SVG is gone and no temporary download is
    // left.
    expect(readdirSync(icons)).toHaveLength(7)
  } finally {
    server.close()
  }
})
