import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { atom } from 'jotai'
import { backgroundTasksAtomFamily, type BackgroundTask } from './sessions'

/** The answer of a tool that sent its work to the background holds the id of that work. */
const STARTED_IN_BACKGROUND = /dadudId:\s*[\w-]+|shell_id:\s*[\w-]+|"backgroundTaskId":\s*"[\w-]+"/

/** Keeps the list of what runs on in the background; the end of a turn ends none of it. */
export const applyBackgroundTaskEventAtom = atom(null, (get, set, event: SessionEvent) => {
  const cell = backgroundTasksAtomFamily(event.sessionId)
  const tasks = get(cell)
  const changed = changeTasks(tasks, event)
  if (changed.length !== tasks.length || changed.some((task, i) => task !== tasks[i])) set(cell, changed)
})

/** What runs on can still be seen and stopped when its session takes a new id. */
export const moveBackgroundTasksAtom = atom(null, (get, set, previousId: string, sessionId: string) => {
  const previous = backgroundTasksAtomFamily(previousId)
  const tasks = get(previous)
  if (tasks.length === 0) return
  set(backgroundTasksAtomFamily(sessionId), (known) => [...tasks, ...known])
  set(previous, [])
})

function changeTasks(tasks: BackgroundTask[], event: SessionEvent): BackgroundTask[] {
  switch (event.type) {
    case 'task_backgrounded':
      return addTask(tasks, 'dadud', event.taskId, event)
    case 'shell_backgrounded':
      return addTask(tasks, 'shell', event.shellId, event)
    case 'task_progress': {
      const { toolUseId, elapsedSeconds } = event
      return tasks.map((task) => (task.toolUseId === toolUseId ? { ...task, elapsedSeconds } : task))
    }
    case 'task_completed':
      return tasks.filter(({ id }) => id !== event.taskId)
    case 'shell_killed':
      return tasks.filter(({ id }) => id !== event.shellId)
    case 'tool_result':
      if (STARTED_IN_BACKGROUND.test(event.result)) return tasks
      return tasks.filter(({ toolUseId }) => toolUseId !== event.toolUseId)
    default:
      return tasks
  }
}

function addTask(
  tasks: BackgroundTask[],
  type: BackgroundTask['type'],
  id: string,
  { toolUseId, intent }: { toolUseId: string; intent?: string },
): BackgroundTask[] {
  if (!id || tasks.some((task) => task.toolUseId === toolUseId)) return tasks
  return [...tasks, { id, type, toolUseId, startTime: Date.now(), elapsedSeconds: 0, intent }]
}
