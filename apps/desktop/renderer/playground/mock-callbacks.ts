/*
 * Supplies callbacks for the gallery's components that print their arguments to the console. The
 * mock desktop API calls two of them as well, for stopping and for killing a task, so both ways
 * leave the same line.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'

/** What the gallery's components report: each says so on the console, and does nothing else. */
const say =
  <Args extends unknown[]>(text: string) =>
  (...args: Args): void =>
    console.log(`[Playground] ${text}`, ...args)

export const mockInputCallbacks = {
  onSubmit: (message: string, attachments?: FileAttachment[]) =>
    console.log('[Playground] Message submitted:', { message, attachments }),
  onModelChange: say<[string]>('Model changed to:'),
  // Long input is cut for the console: 60 characters appear as the first 50 and three dots, while
  // exactly 50 stay whole.
  onInputChange: (value: string) =>
    console.log('[Playground] Input changed:', value.length > 50 ? `${value.slice(0, 50)}...` : value),
  onPermissionModeChange: say<[PermissionMode]>('Permission mode changed:'),
  onSourcesChange: say<[string[]]>('Sources changed:'),
  onWorkingDirectoryChange: say<[string]>('Working directory changed:'),
  onStop: () => console.log('[Playground] Stop requested'),
}

export const mockAttachmentCallbacks = { onRemove: say<[number]>('Remove attachment at index:') }

export const mockBackgroundTaskCallbacks = { onKillTask: say<[string]>('Kill task:') }
