/*
 * Checks that progress of 40 is stored from each starting state, while only an update that is
 * ready keeps its state and the others turn to downloading.
 */
import type { UpdateInfo } from '@lumet/shared/protocol/app-requests'
import { expect, test } from 'vitest'
import { withProgress } from './use-update-checker'

test.each<[UpdateInfo['downloadState'], UpdateInfo['downloadState']]>([
  ['idle', 'downloading'],
  ['error', 'downloading'],
  ['ready', 'ready'],
])('progress of a download that was %s makes it %s', (before, after) => {
  const info = { available: true, currentVersion: '1', latestVersion: '2', downloadProgress: 0 }
  expect(withProgress({ ...info, downloadState: before }, 40)).toMatchObject({
    downloadState: after,
    downloadProgress: 40,
  })
})
