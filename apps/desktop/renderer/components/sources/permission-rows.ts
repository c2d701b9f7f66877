/*
 * Turns a permission file of unknown shape into rows for a table. `listPermissions` picks the
 * fields that count for the source type, and `toRow` makes one row of each rule or drops it, so a
 * malformed rule costs just its own row.
 */
import { isRecord } from '@lumet/core/is-record'
import type { PermissionAccess, PermissionRow, PermissionType } from '@/components/info/PermissionsDataTable'

/** The rules that a source's permission file has for sources of its type. Nobody has checked the file. */
export function listPermissions(file: unknown, sourceType: string): PermissionRow[] {
  if (!isRecord(file)) return []
  // A field that is missing or no array counts as empty, and `flatMap` swallows the empty lists
  // that `toRow` gives for unusable rules.
  const read = (field: string, access: PermissionAccess, type: PermissionType) =>
    (Array.isArray(file[field]) ? (file[field] as unknown[]) : []).flatMap((rule) =>
      toRow(rule, access, type),
    )
  if (sourceType === 'mcp') {
    return [...read('blockedTools', 'blocked', 'mcp'), ...read('allowedMcpPatterns', 'allowed', 'mcp')]
  }
  return [
    ...read('blockedTools', 'blocked', 'tool'),
    ...read('allowedBashPatterns', 'allowed', 'bash'),
    ...read('allowedApiEndpoints', 'allowed', 'api'),
  ]
}

function toRow(rule: unknown, access: PermissionAccess, type: PermissionType): PermissionRow[] {
  if (typeof rule === 'string') return [{ access, type, pattern: rule }]
  if (!isRecord(rule)) return []
  // An endpoint with method GET and path /users becomes the pattern "GET /users".
  const pattern = type === 'api' ? `${String(rule.method)} ${String(rule.path)}` : rule.pattern
  if (typeof pattern !== 'string') return []
  return [{ access, type, pattern, comment: typeof rule.comment === 'string' ? rule.comment : undefined }]
}
