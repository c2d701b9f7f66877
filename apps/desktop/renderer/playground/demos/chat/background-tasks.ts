/*
 * Sample lists of background tasks, built once when the module loads.
 */
import type { BackgroundTask } from '@/atoms/sessions'

/**
 * The start is set back from the load time so that it agrees with elapsedSeconds at that moment:
 * 154 seconds gives now minus 154000 ms. The type follows from the id's prefix.
 */
const task = (id: string, toolUseId: string, elapsedSeconds: number, intent?: string): BackgroundTask => ({
  id,
  type: id.startsWith('shell') ? 'shell' : 'dadud',
  toolUseId,
  startTime: Date.now() - elapsedSeconds * 1000,
  elapsedSeconds,
  intent,
})

export const sampleBackgroundTasks = [
  task('task-abc123', 'tool-1', 45, 'Explore codebase structure'),
  task('shell-xyz456', 'tool-2', 154),
]
export const singleBackgroundTask = [task('task-123456', 'tool-single', 23, 'Search for TypeScript files')]
export const longRunningTasks = [
  task('task-long-1', 'tool-long-1', 3723, 'Refactor authentication system'),
  task('shell-long-2', 'tool-long-2', 245),
  task('task-long-3', 'tool-long-3', 12, 'Run tests'),
]
