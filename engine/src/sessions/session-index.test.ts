import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { listSessions, placeRecord } from './session-index'
import { openFileTranscript } from './transcript'

test('a restored backup, whose files have other times, is listed without reading all chats anew', async () => {
  const { append } = openFileTranscript('s1')
  append(placeRecord('/work'))
  append({ type: 'user', message: { parts: [{ text: 'Hello' }] } })
  const list = async () => (await listSessions({ cwd: '/work' })).sessions.map(({ title }) => title)
  expect(await list()).toEqual(['Hello'])

  const transcript = getTranscriptPath('s1')
  const summaries = join(dirname(transcript), 'summaries.json')
  writeFileSync(summaries, readFileSync(summaries, 'utf8').replaceAll('Hello', 'As summed up'))
  utimesSync(transcript, 1, 1)
  expect(await list()).toEqual(['As summed up'])
  writeFileSync(transcript, readFileSync(transcript, 'utf8').replace('Hello', 'World'))
  expect(await list()).toEqual(['World'])
})

test('chats that are read for the first time let others have their turn', async () => {
  for (const id of ['n1', 'n2', 'n3']) openFileTranscript(id).append(placeRecord('/new'))
  const list = listSessions({ cwd: '/new' })
  expect(await Promise.race([list, setImmediate('another request')])).toBe('another request')
  await list
})
