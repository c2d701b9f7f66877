import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { listSessions, placeRecord } from './session-index'
import { openFileTranscript } from './transcript'

test('a restored backup, whose files have other times, is listed without reading all chats anew', () => {
  const { append } = openFileTranscript('s1')
  append(placeRecord('/work'))
  append({ type: 'user', message: { parts: [{ text: 'Hello' }] } })
  const list = () => listSessions({ cwd: '/work' }).sessions.map(({ title }) => title)
  expect(list()).toEqual(['Hello'])

  const transcript = getTranscriptPath('s1')
  const summaries = join(dirname(transcript), 'summaries.json')
  writeFileSync(summaries, readFileSync(summaries, 'utf8').replaceAll('Hello', 'As summed up'))
  utimesSync(transcript, 1, 1)
  expect(list()).toEqual(['As summed up'])
  writeFileSync(transcript, readFileSync(transcript, 'utf8').replace('Hello', 'World'))
  expect(list()).toEqual(['World'])
})
