/*
 * Tries killShell on real processes and getTaskOutput on a real file, with a context that records
 * the events sent. The sessions are filled by hand with the commands and outputs that the two
 * functions look up.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { getTaskOutput, killShell } from './background-work'

test('killing a shell ends what it runs, and nothing else', async () => {
  const context = createTestContext()
  // The sleep runs as a child of the shell, so ending the shell alone would not be enough.
  const command = 'sleep 71.5 & echo started; wait'
  context.addSession('one', { backgroundShellCommands: new Map([['shell', command]]) })
  const shell = spawn('sh', ['-c', command])
  // The same sleep started outside the shell: it must live on, though its command line equals that
  // of the shell's child.
  const other = spawn('sleep', ['71.5'])
  try {
    const ended = once(shell, 'close') // only when its children have let go of its output too
    // The shell prints only after it has started the sleep, so the child exists by the time of the
    // kill.
    await once(shell.stdout, 'data')
    expect(await killShell(context, 'one', 'shell')).toEqual({ success: true })
    await ended
    expect(context.events).toEqual([{ type: 'shell_killed', sessionId: 'one', shellId: 'shell' }])
    // Both stay null while a process runs; an exit sets the first, a signal the second.
    expect(other.exitCode ?? other.signalCode).toBeNull()
  } finally {
    shell.kill()
    other.kill()
  }
})

test('a shell that can’t be told from another session’s is left alone', async () => {
  const context = createTestContext()
  for (const id of ['one', 'two']) {
    context.addSession(id, { backgroundShellCommands: new Map([[`shell-${id}`, 'npm run dev']]) })
  }
  expect(await killShell(context, 'one', 'shell-one')).toMatchObject({ success: false })
  expect(await killShell(context, 'gone', 'shell')).toEqual({ success: false, error: 'Session not found' })
  expect(context.events).toEqual([])
  // With no command stored there is nothing to end, yet it counts as success and sends an event;
  // hence the check for no events stands before it.
  expect(await killShell(context, 'one', 'unknown')).toEqual({ success: true })
})

test('a task’s output is handed out once, and its summary until the file can be read', async () => {
  const context = createTestContext()
  const managed = context.addSession('one')
  const outputFile = join(managed.workspace.rootPath, 'output.txt')
  managed.backgroundTaskOutputs.set('task', {
    outputFile,
    summary: 'Done',
    status: 'completed',
    completedAt: 1,
  })
  context.taskSessions.set('task', 'one')
  // The file doesn't exist yet, so the summary is given and the entry stays for the next call.
  expect(await getTaskOutput(context, 'task')).toBe('Done')
  writeFileSync(outputFile, 'All of it')
  expect(await getTaskOutput(context, 'task')).toBe('All of it')
  expect(await getTaskOutput(context, 'task')).toBeNull()
})
