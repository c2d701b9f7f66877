import { readRegularFileSync } from '@lumet/shared/utils/regular-files'
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { followLinks, isPathWithinDirectoryForCreation } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { placeGuideBlock } from '@lumet/shared/warehouse/guide-block'
import { TAVREL_TOOL_GUIDE } from './tool-guide'

/** The files that the engine reads in the folder where it runs. */
const CONTEXT_FILES = ['AGENTS.md', 'ORVAN.md']

/** The folders in which the engine runs for a workspace. */
export function guideTargetDirs(workspaceId: string): Set<string> {
  const workspace = getWorkspaceByNameOrId(workspaceId)
  if (!workspace) return new Set()
  const workingFolder = loadWorkspaceConfig(workspace.rootPath)?.defaults.workingDirectory
  return new Set([workspace.rootPath, ...(workingFolder ? [expandPath(workingFolder)] : [])])
}

/**
 * Where links lead, so that they stay links. One out of the folder may have come with it, and name a file whose keys would
 * then stand here, for the model and all others to read.
 */
function findFile(folder: string, name: string): string {
  const path = join(folder, name)
  if (!isPathWithinDirectoryForCreation(path, folder)) throw new Error(`${path} leads out of its folder`)
  return followLinks(path)
}

/** A file that is there but can't be read as text is the user's and stays as it is. */
function readText(path: string): string {
  if (!statSync(path, { throwIfNoEntry: false })) return ''
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(readRegularFileSync(path))
}

/** Writes the block into both context files of each folder; without content it removes it. */
export function writeGuideBlock(folders: Iterable<string>, content: string | null): void {
  for (const folder of folders) {
    for (const name of CONTEXT_FILES) {
      try {
        const path = findFile(folder, name)
        const text = readText(path)
        const changed = placeGuideBlock(text, content)
        if (changed !== text) atomicWriteFileSync(path, changed)
      } catch {
        // The next file may be writable.
      }
    }
  }
}

export function refreshTavrelGuideContext(workspaceId: string): void {
  writeGuideBlock(guideTargetDirs(workspaceId), TAVREL_TOOL_GUIDE)
}
