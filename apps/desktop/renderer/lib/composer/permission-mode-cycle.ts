import { PERMISSION_MODE_ORDER, type PermissionMode } from '@lumet/shared/dadud/permission-mode'

/** A single mode would be no cycle: then all of them take part. */
function getPermissionModeCycle(enabledModes: readonly PermissionMode[] = []): PermissionMode[] {
  return [...(enabledModes.length >= 2 ? enabledModes : PERMISSION_MODE_ORDER)]
}

export function getNextPermissionMode(
  current: PermissionMode,
  enabledModes?: readonly PermissionMode[],
): PermissionMode {
  const cycle = getPermissionModeCycle(enabledModes)
  return cycle[(cycle.indexOf(current) + 1) % cycle.length]!
}
