/*
 * Checks `listSessions` on real transcript files: when cached summaries are reused, how a query
 * for single chats runs beside a full listing, and which chats belong to a workspace whose home
 * folder has moved.
 */
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { listSessions, placeRecord } from './session-index'
import { deleteTranscript, openFileTranscript } from './transcript'

test('a restored backup, whose files have other times, is listed without reading all chats anew', async () => {
  const { append } = openFileTranscript('s1')
  append(placeRecord('/work'))
  append({ type: 'user', message: { parts: [{ text: 'Hello' }] } })
  const list = async () => (await listSessions({ cwd: '/work' })).sessions.map(({ title }) => title)
  expect(await list()).toEqual(['Hello'])

  const transcript = getTranscriptPath('s1')
  const summaries = join(dirname(transcript), 'summaries.json')
  // Only the cache holds this title, so the list shows whether a summary came from there or from
  // the transcript.
  writeFileSync(summaries, readFileSync(summaries, 'utf8').replaceAll('Hello', 'As summed up'))
  utimesSync(transcript, 1, 1)
  expect(await list()).toEqual(['As summed up'])
  // Both words have five letters, so the size stays the same and only the digest of the file's end
  // tells that the text has changed.
  writeFileSync(transcript, readFileSync(transcript, 'utf8').replace('Hello', 'World'))
  expect(await list()).toEqual(['World'])
})

test('one chat need not wait for the list of all, when they are read for the first time', async () => {
  for (const id of ['n1', 'n2', 'n3']) {
    const { append } = openFileTranscript(id)
    append(placeRecord('/new'))
    append({ type: 'user', message: { parts: [{ text: id }] } })
  }
  const all = listSessions({ cwd: '/new' })
  // A query with `sessionIds` doesn't queue behind the full listing, which pauses before each
  // uncached chat. Had the full listing won the race, three ids would come back.
  const { sessions } = await Promise.race([all, listSessions({ cwd: '', sessionIds: ['n2'] })])
  expect(sessions.map(({ sessionId }) => sessionId)).toEqual(['n2'])
  expect((await all).sessions).toHaveLength(3)

  // One that is deleted meanwhile does not come back.
  for (const id of ['n1', 'n2', 'n3']) openFileTranscript(id).append(placeRecord('/new'))
  // The records just appended changed the sizes, so the chats are read anew, with a pause before
  // each. Two turns of the event loop let that reading begin before the files are deleted.
  const later = listSessions({ cwd: '/new' })
  await setImmediate()
  await setImmediate()
  for (const id of ['n1', 'n2', 'n3']) deleteTranscript(id)
  expect((await later).sessions).toEqual([])
})

test('a restored home folder brings also the chats that only the engine knows', async () => {
  const former = join(dirname(homedir()), 'former')
  // `placeRecord` takes the workspace from this variable, so the chat is recorded as one of the
  // former `shop`.
  vi.stubEnv('LUMET_WORKSPACE_PATH', join(former, 'shop'))
  const { append } = openFileTranscript('moved')
  append(placeRecord(former))
  append({ type: 'user', message: { parts: [{ text: 'Hello' }] } })
  writeFileSync(join(getOrvanConfigDir(), 'known-homes.json'), JSON.stringify([former, homedir()]))
  const list = async (folder: string) => {
    const { sessions } = await listSessions({ cwd: homedir(), workspacePath: join(homedir(), folder) })
    return sessions.map(({ sessionId }) => sessionId)
  }
  // The same `cwd` is asked for both times. The workspace decides, since the chat has one
  // recorded, and `bank` gets nothing.
  expect([await list('shop'), await list('bank')]).toEqual([['moved'], []])
})
