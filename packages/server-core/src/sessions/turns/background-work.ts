/*
 * Ends background shells and hands out the output of finished tasks, both from what earlier events
 * left in the session. A shell is found by the text of its command, a task by way of
 * `taskSessions`, which leads from its id to its session. Entries go once they have served and
 * stay after a failure, so that the call can be made again.
 */
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { killCommand } from '../../services/kill-command'
import type { SessionContext } from '../session-context'

export async function killShell(
  context: SessionContext,
  sessionId: string,
  shellId: string,
): Promise<{ success: boolean; error?: string }> {
  const { sessions, log } = context
  const managed = sessions.get(sessionId)
  if (!managed) return { success: false, error: 'Session not found' }
  log.info('Killing shell', shellId, 'of session', sessionId)
  const command = managed.backgroundShellCommands.get(shellId)
  // A blank command counts as none, so `killCommand` never gets one; the event is still sent and
  // the call succeeds.
  if (!command?.trim()) log.warn('No command stored for shell', shellId)
  else {
    // Counts sessions, not shells. This one is always among them, so 1 means that it alone runs
    // the command, even in two of its shells.
    const owners = [...sessions.values()].filter(({ backgroundShellCommands }) =>
      [...backgroundShellCommands.values()].includes(command),
    )
    // The sessions of a workspace share an engine process, so nothing else tells their shells apart.
    if (owners.length > 1) return { success: false, error: 'Another session runs the same command' }
    try {
      log.info('Killed processes of the shell:', await killCommand(command))
    } catch (error) {
      log.error('Error killing shell process:', error)
      return { success: false, error: (error as Error).message }
    }
    managed.backgroundShellCommands.delete(shellId)
  }
  context.sendEvent({ type: 'shell_killed', sessionId: managed.id, shellId }, managed.workspace.id)
  return { success: true }
}

/** Hands a finished task's output out once; an unreadable file may be asked for again. */
export async function getTaskOutput(context: SessionContext, taskId: string): Promise<string | null> {
  const { sessions, taskSessions, log } = context
  const sessionId = taskSessions.get(taskId)
  if (sessionId === undefined) {
    log.info('No output found for task:', taskId)
    return null
  }
  const outputs = sessions.get(sessionId)?.backgroundTaskOutputs
  const output = outputs?.get(taskId)
  if (!output) {
    // The session or its entry is gone, so the pointer to it leads nowhere.
    taskSessions.delete(taskId)
    return null
  }
  try {
    const text = (await readRegularFile(output.outputFile)).toString()
    // Only after the read: had it thrown, both entries would still be there for another try.
    outputs?.delete(taskId)
    taskSessions.delete(taskId)
    return text
  } catch {
    log.warn('Failed to read task output file:', output.outputFile)
    return output.summary || null
  }
}
