import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'

const say =
  <Value>(text: string) =>
  (value: Value) =>
    console.log(`[Playground] ${text}:`, value)

export const mockInputCallbacks = {
  onSubmit: (message: string, attachments?: FileAttachment[]) =>
    say('Message submitted')({ message, attachments }),
  onModelChange: say<string>('Model changed to'),
  onInputChange: (value: string) =>
    say('Input changed')(value.length > 50 ? `${value.slice(0, 50)}...` : value),
  onHeightChange: say<number>('Height changed'),
  onFocusChange: say<boolean>('Focus changed'),
  onPermissionModeChange: say<PermissionMode>('Permission mode changed'),
  onSourcesChange: say<string[]>('Sources changed'),
  onWorkingDirectoryChange: say<string>('Working directory changed'),
  onStop: () => console.log('[Playground] Stop requested'),
}

export const mockAttachmentCallbacks = {
  onRemove: say<number>('Remove attachment at index'),
  onOpenFile: say<string>('Open file'),
}

export const mockBackgroundTaskCallbacks = { onKillTask: say<string>('Kill task') }
