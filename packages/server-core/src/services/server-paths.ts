/*
 * Judges a folder path by the rules of the server's system, first by its text and then by what is
 * on disk. Both folder checks run validatePathFormat first and hand its refusal on, so a malformed
 * path isn't looked up. They part when the path doesn't exist: a working folder is refused, a
 * workspace may still lie under an existing folder. Refusals come back as reasons, and the trimmed
 * text that was judged is not handed back.
 */
import { statSync } from 'node:fs'
import { posix, win32 } from 'node:path'

// A client may run on another machine, and on another system, than the server whose folders it names.

export type PathCheck = { valid: true } | { valid: false; reason: string }

/** Nothing for a path that doesn't exist or can't be read. */
type ReadStatus = (path: string) => { isDirectory(): boolean } | undefined

const VALID: PathCheck = { valid: true }
const refuse = (reason: string): PathCheck => ({ valid: false, reason })

export function validatePathFormat(path: string, platform: NodeJS.Platform = process.platform): PathCheck {
  const text = path.trim()
  if (!text) return refuse('Path is required.')
  const isUnc = text.startsWith('\\\\')
  if (platform === 'win32') {
    if (text.startsWith('/')) {
      return refuse('Unix path is not valid on this server. Use a Windows path (e.g., C:\\...).')
    }
    // The slash after the colon is required: C:data would depend on the drive's current folder.
    if (isUnc || /^[a-z]:[/\\]/i.test(text)) return VALID
    return refuse('Path must be an absolute Windows path (e.g., C:\\... or \\\\server\\share\\...).')
  }
  // A bare C: is caught too, so that it gets this reason and not the general one below.
  if (/^[a-z]:([/\\]|$)/i.test(text)) {
    return refuse('Windows drive path is not valid on this server. Use a server-side path.')
  }
  if (isUnc) return refuse('UNC path is not valid on this server. Use a server-side path.')
  return text.startsWith('/') ? VALID : refuse('Path must be absolute (start with /).')
}

export function isValidWorkingDirectory(
  path: string,
  platform?: NodeJS.Platform,
  readStatus: ReadStatus = readFileStatus,
): PathCheck {
  const format = validatePathFormat(path, platform)
  if (!format.valid) return format
  const folder = path.trim()
  const status = readStatus(folder)
  if (!status) return refuse(`Directory not found: ${folder}`)
  return status.isDirectory() ? VALID : refuse(`Not a directory: ${folder}`)
}

/** The folder may still have to be made, inside one that exists. */
export function isValidWorkspaceRootPath(
  path: string,
  platform: NodeJS.Platform = process.platform,
  readStatus: ReadStatus = readFileStatus,
): PathCheck {
  const format = validatePathFormat(path, platform)
  if (!format.valid) return format
  let current = path.trim()
  const status = readStatus(current)
  if (status) return status.isDirectory() ? VALID : refuse(`Not a directory: ${current}`)
  const paths = platform === 'win32' ? win32 : posix
  // Climbs to the nearest ancestor that exists and lets it decide: /data/new/one is allowed when
  // /data/new is missing and /data is a folder.
  while (true) {
    const parent = paths.dirname(current)
    // The root is its own parent, which ends the loop.
    if (!parent || parent === current) return refuse(`Parent directory not found: ${current}`)
    const parentStatus = readStatus(parent)
    if (parentStatus) {
      return parentStatus.isDirectory() ? VALID : refuse(`Parent path is not a directory: ${parent}`)
    }
    current = parent
  }
}

function readFileStatus(path: string): ReturnType<ReadStatus> {
  try {
    // Follows links, so a link to a folder counts as a folder.
    return statSync(path)
  } catch {
    return undefined
  }
}
