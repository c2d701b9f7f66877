import { mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSession } from '../sessions/session'
import { placeRecord } from '../sessions/session-index'
import { openMemoryTranscript } from '../sessions/transcript'
import { isKnownWhole, recallFiles } from './seen-files'

test('a session that went on in another folder has not read the file of the same name there', async () => {
  const folders = ['work-', 'work-'].map((name) => mkdtempSync(join(homedir(), name)))
  const files = folders.map((folder) => join(folder, 'notes.md'))
  for (const file of files) writeFileSync(file, 'Notes')
  await new Promise((resolve) => setTimeout(resolve, 20))
  const [before, now] = folders as [string, string]
  const { records, append } = openMemoryTranscript('s')
  append(placeRecord(before))
  // One that can't be looked at any more keeps no chat from going on.
  symlinkSync('loop.md', join(before, 'loop.md'))
  for (const path of ['loop.md', 'notes.md']) {
    const call = { id: path, name: 'read_file' }
    append({ type: 'assistant', message: { parts: [{ functionCall: { ...call, args: { path } } }] } })
    append({
      type: 'tool_result',
      message: { parts: [{ functionResponse: { ...call, response: { output: 'Notes' } } }] },
      toolCallResult: { callId: path, status: 'completed', resultDisplay: 'Notes' },
    })
  }
  append(placeRecord(now))
  const session = createSession({ cwd: now, mcpServers: [] })
  await recallFiles(session, records)
  expect(files.map((file) => isKnownWhole(session, file))).toEqual([true, false])
})
