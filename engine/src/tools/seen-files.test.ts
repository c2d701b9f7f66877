/*
 * Tests how a session learns that files it knows have changed, using real files in new folders
 * under the home directory. A file enters the session either directly through noteFile or by
 * recallFiles, which rebuilds that knowledge from a transcript of tool calls and results.
 * takeChangedFiles and isKnownWhole then show how it compares with the disk. The order of writes
 * and records matters, since recallFiles holds file times against record timestamps.
 */
import { mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSession } from '../sessions/session'
import { placeRecord } from '../sessions/session-index'
import { openMemoryTranscript } from '../sessions/transcript'
import { askUserQuestionTool } from './ask-user-question'
import { isKnownWhole, noteFile, recallFiles, takeChangedFiles } from './seen-files'
import type { ToolContext } from './tool'

/**
 * recallFiles counts a file as changed only if its time, cut to whole milliseconds, is later than
 * the record's, so a write in the same millisecond as a record would go unnoticed.
 */
const wait = () => new Promise((resolve) => setTimeout(resolve, 20))

test('what the user corrects in a read file is told once, also after a restart, and no edit of the agent', async () => {
  const folder = mkdtempSync(join(homedir(), 'work-'))
  const [values, letter] = ['values.csv', 'letter.txt'].map((name) => join(folder, name)) as [string, string]
  for (const file of [values, letter]) writeFileSync(file, '7.9')
  const session = createSession({ cwd: folder, mcpServers: [] })
  noteFile(session, values)
  expect(await takeChangedFiles(session)).toEqual([])
  // Seven bytes instead of three, so the stamp differs by its size even if the clock has not moved
  // on.
  writeFileSync(values, 'now 6.9')
  expect(await takeChangedFiles(session)).toEqual([values])
  expect(await takeChangedFiles(session)).toEqual([])

  const { records, append } = openMemoryTranscript('s')
  const record = (name: string, path: string) => {
    const call = { id: `${name} ${path}`, name }
    append({ type: 'assistant', message: { parts: [{ functionCall: { ...call, args: { path } } }] } })
    append({
      type: 'tool_result',
      message: { parts: [{ functionResponse: { ...call, response: { output: '7.9' } } }] },
      toolCallResult: { callId: call.id, status: 'completed', resultDisplay: '' },
    })
  }
  await wait()
  for (const file of [values, letter]) record('read_file', file)
  await wait()
  for (const file of [values, letter]) writeFileSync(file, 'now 7.1')
  await wait()
  // The read of letter.txt is recalled with the stamp 'changed', as the file is newer than that
  // record. This edit comes after the write, so noteChange sets toldStamp to the present state,
  // and only values.csv is left to tell.
  record('edit', letter)
  const later = createSession({ cwd: folder, mcpServers: [] })
  await recallFiles(later, records)
  expect(await takeChangedFiles(later)).toEqual([values])
})

test('who answers a question late says with it what has been corrected meanwhile', async () => {
  const cwd = mkdtempSync(join(homedir(), 'work-'))
  const invoice = join(cwd, 'invoice.txt')
  writeFileSync(invoice, '23,523.69')
  const session = createSession({ cwd, mcpServers: [] })
  noteFile(session, invoice)
  const askUser = () => {
    // Written while the question is open, after noteFile took its stamp, so the change is there
    // when the answer comes back.
    writeFileSync(invoice, 'now 22,999.99')
    return Promise.resolve({ isAllowed: true, answers: ['By area'] })
  }
  const questions = [{ question: 'How?', header: 'Key', options: [{ label: 'By area', description: '' }] }]
  const answer = await askUserQuestionTool.run({ questions }, { session, askUser } as unknown as ToolContext)
  expect(answer).toMatch(/^How\?\nBy area\n\nThese files have changed .*invoice\.txt"$/)
})

test('a session that went on in another folder has not read the file of the same name there', async () => {
  const folders = ['work-', 'work-'].map((name) => mkdtempSync(join(homedir(), name)))
  const files = folders.map((folder) => join(folder, 'notes.md'))
  for (const file of files) writeFileSync(file, 'Notes')
  await wait()
  const [before, now] = folders as [string, string]
  const { records, append } = openMemoryTranscript('s')
  append(placeRecord(before))
  // One that can't be looked at any more keeps no chat from going on.
  symlinkSync('loop.md', join(before, 'loop.md'))
  // The link to itself comes first: looking it up throws, and notes.md must still be recalled
  // after it.
  for (const path of ['loop.md', 'notes.md']) {
    const call = { id: path, name: 'read_file' }
    append({ type: 'assistant', message: { parts: [{ functionCall: { ...call, args: { path } } }] } })
    append({
      type: 'tool_result',
      message: { parts: [{ functionResponse: { ...call, response: { output: 'Notes' } } }] },
      toolCallResult: { callId: path, status: 'completed', resultDisplay: 'Notes' },
    })
  }
  // Relative paths are resolved when their call is met, so this place, coming after the reads,
  // leaves them in the first folder.
  append(placeRecord(now))
  const session = createSession({ cwd: now, mcpServers: [] })
  await recallFiles(session, records)
  expect(files.map((file) => isKnownWhole(session, file))).toEqual([true, false])
})
