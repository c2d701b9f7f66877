/*
 * Builds the app's slash commands in two shapes, grouped and as one flat list. Both reuse the same
 * mode entries, made once when the module loads. `compact` is in the flat list alone, so the two
 * are not interchangeable.
 */
import { PERMISSION_MODE_ORDER, type PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { Minimize2, type LucideIcon } from 'lucide-react'
import { PERMISSION_MODE_LOOKS } from '@/components/permission-mode/permission-mode-looks'

export type SlashCommandId = PermissionMode | 'compact'

/** What the app itself does, unlike the engine's commands, which go into the message. */
export interface AppCommand {
  id: SlashCommandId
  icon: LucideIcon
  labelKey: string
  descriptionKey: string
}

export interface CommandGroup {
  id: string
  commands: AppCommand[]
}

/**
 * Follows the order of `PERMISSION_MODE_ORDER`; the `nameKey` of the looks becomes the `labelKey`
 * of the command.
 */
const MODE_COMMANDS = PERMISSION_MODE_ORDER.map((mode): AppCommand => {
  const { icon, nameKey, descriptionKey } = PERMISSION_MODE_LOOKS[mode]
  return { id: mode, icon, labelKey: nameKey, descriptionKey }
})

export const DEFAULT_SLASH_COMMAND_GROUPS: CommandGroup[] = [{ id: 'modes', commands: MODE_COMMANDS }]

export const DEFAULT_SLASH_COMMANDS: AppCommand[] = [
  ...MODE_COMMANDS,
  {
    id: 'compact',
    icon: Minimize2,
    labelKey: 'commands.compact',
    descriptionKey: 'commands.compactDescription',
  },
]
