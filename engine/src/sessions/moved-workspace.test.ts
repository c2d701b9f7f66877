/*
 * Records a session under one home folder and opens it with its workspace in another, expecting
 * both recorded paths to be rewritten.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openPresentTranscript } from './moved-workspace'
import { openFileTranscript } from './transcript'

test('a chat that works in a project beside its workspace finds it also in a home folder that has moved', () => {
  const placeIn = (home: string) => ({ cwd: join(home, 'project'), workspacePath: join(home, 'shop') })
  const present = placeIn(homedir())
  // The present workspace has to exist on disk, or `openPresentTranscript` returns the transcript
  // as it is.
  for (const folder of Object.values(present)) mkdirSync(folder)
  openFileTranscript('one').append({
    type: 'system',
    subtype: 'session_place',
    systemPayload: placeIn('/home/anna'),
  })
  const { records } = openPresentTranscript('one', present.workspacePath)
  expect(records.map(({ systemPayload }) => systemPayload)).toEqual([present])
})
