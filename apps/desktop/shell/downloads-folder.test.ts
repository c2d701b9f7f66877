/*
 * Checks the usual downloads folder first, then the one that the desktop's own file names.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { findDownloadsFolder } from './downloads-folder'

test.runIf(process.platform === 'linux')('files go where the desktop keeps downloads', () => {
  delete process.env.XDG_CONFIG_HOME
  expect(findDownloadsFolder()).toBe(join(homedir(), 'Downloads'))
  mkdirSync(join(homedir(), '.config'), { recursive: true })
  // Another folder comes first, so the right line must be found by its key.
  const names = 'XDG_DESKTOP_DIR="$HOME/桌面"\nXDG_DOWNLOAD_DIR="$HOME/下载"\n'
  writeFileSync(join(homedir(), '.config', 'user-dirs.dirs'), names)
  expect(findDownloadsFolder()).toBe(join(homedir(), '下载'))
})
