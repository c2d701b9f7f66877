import type { PermissionsConfigFile } from '@lumet/shared/dadud/policy/permission-file'
import type { PermissionAccess, PermissionRow, PermissionType } from '@/components/info/PermissionsDataTable'

type Patterns = PermissionsConfigFile['blockedTools']

const toRows = (patterns: Patterns, access: PermissionAccess, type: PermissionType): PermissionRow[] =>
  (patterns ?? []).map((rule) =>
    typeof rule === 'string' ? { access, type, pattern: rule } : { access, type, ...rule },
  )

/** The rules that a source's permission file has for sources of its type. */
export function listPermissions(file: PermissionsConfigFile, sourceType: string): PermissionRow[] {
  if (sourceType === 'mcp') {
    return [
      ...toRows(file.blockedTools, 'blocked', 'mcp'),
      ...toRows(file.allowedMcpPatterns, 'allowed', 'mcp'),
    ]
  }
  return [
    ...toRows(file.blockedTools, 'blocked', 'tool'),
    ...toRows(file.allowedBashPatterns, 'allowed', 'bash'),
    ...(file.allowedApiEndpoints ?? []).map(({ method, path, comment }): PermissionRow => ({
      access: 'allowed',
      type: 'api',
      pattern: `${method} ${path}`,
      comment,
    })),
  ]
}
