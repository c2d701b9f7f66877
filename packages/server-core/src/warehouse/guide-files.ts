import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { expandPath } from '@lumet/shared/utils/paths'
import { TAVREL_TOOL_GUIDE } from './tool-guide'

export const GUIDE_BEGIN = '<!-- BEGIN TAVREL TOOL GUIDE -->'
export const GUIDE_END = '<!-- END TAVREL TOOL GUIDE -->'

/** The files that the engine reads in the folder where it runs. */
const CONTEXT_FILES = ['AGENTS.md', 'ORVAN.md']

/** The folders in which the engine runs for a workspace. */
export function guideTargetDirs(workspaceId: string): Set<string> {
  const workspace = getWorkspaceByNameOrId(workspaceId)
  if (!workspace) return new Set()
  const workingFolder = loadWorkspaceConfig(workspace.rootPath)?.defaults.workingDirectory
  return new Set([workspace.rootPath, ...(workingFolder ? [expandPath(workingFolder)] : [])])
}

/** The text with the guide's block in it, or without one; the same text when nothing changes. */
export function placeGuideBlock(text: string, content: string | null): string {
  const start = text.indexOf(GUIDE_BEGIN)
  const end = start < 0 ? -1 : text.indexOf(GUIDE_END, start)
  const rest = end < 0 ? undefined : text.slice(end + GUIDE_END.length)
  if (content === null) {
    if (rest === undefined) return text
    return `${(text.slice(0, start) + rest).replace(/\n{3,}/g, '\n\n').trimEnd()}\n`
  }
  const block = `${GUIDE_BEGIN}\n${content}\n${GUIDE_END}`
  if (rest !== undefined) return text.slice(0, start) + block + rest
  const gap = text === '' ? '' : text.endsWith('\n') ? '\n' : '\n\n'
  return `${text}${gap}${block}\n`
}

/** A file that is there but can't be read as text is the user's and stays as it is. */
function readText(path: string): string {
  if (!statSync(path, { throwIfNoEntry: false })) return ''
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(readFileSync(path))
}

/** Writes the block into both context files of each folder; without content it removes it. */
export function writeGuideBlock(folders: Iterable<string>, content: string | null): void {
  for (const folder of folders) {
    for (const name of CONTEXT_FILES) {
      const path = join(folder, name)
      try {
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
