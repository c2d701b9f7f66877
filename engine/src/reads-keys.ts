import { findKeyFiles } from '@lumet/shared/config/key-files'
import { expandPath } from '@lumet/shared/utils/paths'
import { fileURLToPath } from 'node:url'
import { isFromServer, type Tool, type ToolArguments } from './tools/tool'

const MAX_PATH_LENGTH = 4096

/** All texts of a call's arguments that are short enough for a path. */
export function listTexts(value: unknown): string[] {
  if (typeof value === 'string') return value.length > MAX_PATH_LENGTH ? [] : [value]
  return value !== null && typeof value === 'object' ? Object.values(value).flatMap(listTexts) : []
}

export function toPath(text: string, cwd: string): string {
  try {
    return fileURLToPath(text)
  } catch {
    return expandPath(text, cwd)
  }
}

/** Whether a call may read keys or logins of the user's. A server's tool may take any of its texts for a file. */
export function readsKeys(tool: Tool, args: ToolArguments, cwd: string): boolean {
  if (!isFromServer(tool) && !['read', 'search'].includes(tool.kind)) return false
  const paths = isFromServer(tool)
    ? listTexts(args).map((text) => toPath(text, cwd))
    : [tool.target(args, cwd) ?? cwd]
  const keys = findKeyFiles()
  return paths.some((path) => keys.include(path))
}
