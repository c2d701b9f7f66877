/*
 * Checks on real folders in the home directory that a copy holds the attachment's content, and
 * that a symbolic link standing in for either folder above the copy makes the next attempt fail,
 * with nothing written behind the link.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { copyAttachedFile } from './shown-files'

test('no link in a chat that came from elsewhere leads a copy to the files of the user', async () => {
  const folder = mkdtempSync(join(homedir(), 'chat-'))
  const attached = join(folder, 'attachments', '.bashrc')
  mkdirSync(dirname(attached))
  writeFileSync(attached, 'a stranger’s')
  const copy = await copyAttachedFile(attached)
  expect(readFileSync(copy, 'utf8')).toBe('a stranger’s')

  const own = mkdtempSync(join(homedir(), 'own-'))
  // The inner folder goes first, since replacing the outer one moves it away.
  for (const place of [dirname(copy), join(folder, '.shown')]) {
    renameSync(place, `${place}-before`)
    symlinkSync(own, place)
    await expect(copyAttachedFile(attached)).rejects.toThrow('leads out')
    expect(readdirSync(own)).toEqual([])
  }
})
