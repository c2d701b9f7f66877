import { isRecord } from '@lumet/core/is-record'
import { isSilent } from '@lumet/shared/utils/answering-paths'
import { expandPath } from '@lumet/shared/utils/paths'
import { peekStoredJson } from '@lumet/shared/utils/stored-json'
import { join } from 'node:path'
import { asRecord } from './settings-file'

/**
 * Where the app keeps the settings of its workspace, beside the folder in which a chat works: where its chats begin, or
 * began before its user chose another folder, and its own folder.
 */
export function listWorkspaceFolders(cwd: string): string[] {
  const root = process.env.LUMET_WORKSPACE_PATH
  if (!root) return []
  const { workingDirectory, formerWorkingDirectories } = asRecord(readWorkspaceDefaults(root))
  const starts = [workingDirectory, formerWorkingDirectories]
    .flat()
    .flatMap((folder) => (typeof folder === 'string' && folder ? expandPath(folder) : []))
  return [...new Set([...starts, root])].filter((folder) => folder !== cwd && !isSilent(folder))
}

function readWorkspaceDefaults(root: string): unknown {
  try {
    return peekStoredJson<Record<string, unknown>>(join(root, 'config.json'), isRecord)?.defaults
  } catch (error) {
    console.error(`The settings of the workspace ${root} can't be read now:`, error)
    return undefined
  }
}
