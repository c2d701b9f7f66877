/*
 * Looks up the id stored for a workspace in `workspace_bindings.json`, and answers undefined for
 * an entry that is missing or no string.
 */
import { join } from 'node:path'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { isRecord } from '@lumet/shared/utils/is-record'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'

/** The warehouse data source that a workspace is bound to. */
export function getBoundDataSource(workspaceId: string): string | undefined {
  try {
    const bindings = readJsonFileSync(join(getConfigDir(), 'workspace_bindings.json'))
    const id = isRecord(bindings) && Object.hasOwn(bindings, workspaceId) ? bindings[workspaceId] : undefined
    return typeof id === 'string' ? id : undefined
  } catch {
    // Whatever fails while reading counts as no binding, so callers needn't catch anything.
    return undefined
  }
}
