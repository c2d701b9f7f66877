import { isRecord } from '@lumet/core/is-record'
import { isSilent } from '@lumet/shared/utils/answering-paths'
import { expandPath } from '@lumet/shared/utils/paths'
import { peekStoredJson } from '@lumet/shared/utils/stored-json'
import { join } from 'node:path'
import { asRecord } from './settings-file'

/** Where the app keeps the settings of its workspace. A chat may work in another folder, which is given without an app. */
export function findWorkspaceFolder(cwd: string): string {
  const root = process.env.LUMET_WORKSPACE_PATH
  if (!root) return cwd
  const { workingDirectory } = asRecord(readWorkspaceDefaults(root))
  const folder = (typeof workingDirectory === 'string' && expandPath(workingDirectory)) || root
  return isSilent(folder) ? cwd : folder
}

function readWorkspaceDefaults(root: string): unknown {
  try {
    return peekStoredJson<Record<string, unknown>>(join(root, 'config.json'), isRecord)?.defaults
  } catch (error) {
    console.error(`The settings of the workspace ${root} can't be read now:`, error)
    return undefined
  }
}
