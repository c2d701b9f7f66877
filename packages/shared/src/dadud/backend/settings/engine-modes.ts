/*
 * Translates permission modes to the engine's names and back. Both directions use the same table,
 * so a changed name needs changing only here.
 */
import type { PermissionMode } from '../../permission-mode'

const ENGINE_MODE: Record<PermissionMode, string> = {
  'allow-all': 'yolo',
  safe: 'plan',
  ask: 'default',
  'auto-edit': 'auto-edit',
}

export function mapPermissionModeToOrvan(mode: PermissionMode): string {
  return ENGINE_MODE[mode]
}

/**
 * Undefined for anything that is not an engine name in the table.
 */
export function mapOrvanModeToPermissionMode(engineMode: unknown): PermissionMode | undefined {
  const modes = Object.keys(ENGINE_MODE) as PermissionMode[]
  return modes.find((mode) => ENGINE_MODE[mode] === engineMode)
}
