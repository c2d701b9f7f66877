import { isRecord } from '@lumet/core/is-record'
import { isSilent } from '@lumet/shared/utils/answering-paths'
import { expandPath } from '@lumet/shared/utils/paths'
import { peekStoredJson } from '@lumet/shared/utils/stored-json'
import { join } from 'node:path'
import { asRecord } from './settings-file'

/**
 * Where the app keeps the settings of its workspace, beside the folder in which a chat works: where its chats begin, and
 * its own folder, where they stood until its user chose another one to begin in.
 */
export function listWorkspaceFolders(cwd: string): string[] {
  const root = process.env.LUMET_WORKSPACE_PATH
  if (!root) return []
  const { workingDirectory } = asRecord(readWorkspaceDefaults(root))
  const start = typeof workingDirectory === 'string' && workingDirectory ? [expandPath(workingDirectory)] : []
  return [...new Set([...start, root])].filter((folder) => folder !== cwd && !isSilent(folder))
}

function readWorkspaceDefaults(root: string): unknown {
  try {
    return peekStoredJson<Record<string, unknown>>(join(root, 'config.json'), isRecord)?.defaults
  } catch (error) {
    console.error(`The settings of the workspace ${root} can't be read now:`, error)
    return undefined
  }
}
