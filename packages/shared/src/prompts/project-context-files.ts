import { decodeText } from '@lumet/core/decode-text'
import { readRegularFileSync } from '../utils/regular-files'
import { readdirSync, readFileSync, type Dirent } from 'node:fs'
import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { GUIDE_BEGIN, placeGuideBlock } from '../warehouse/guide-block'

const MAX_CONTEXT_FILES = 30
const CONTEXT_FILE_CACHE_TTL = 5 * 60_000
const EXCLUDED_DIRECTORIES = new Set([
  'node_modules',
  '.git',
  'dist',
  'build',
  '.next',
  'coverage',
  'vendor',
  '.cache',
  '.turbo',
  'out',
  '.output',
])

/** The search holds up the whole process, and a user may well work in the home folder. */
const MAX_SEARCHED_FOLDERS = 5000

const contextFileCache = new Map<string, { files: string[]; ts: number }>()

/** Without a folder, forgets the files of all. */
export function invalidateContextFileCache(folder?: string): void {
  if (folder === undefined) contextFileCache.clear()
  else contextFileCache.delete(folder)
  debug(`[context-files] Forgot the files of ${folder ?? 'all folders'}`)
}

/** The project's own notes for agents: files named agents.md below the folder, the shallowest first. */
function findAllProjectContextFiles(folder: string): string[] {
  const cached = contextFileCache.get(folder)
  if (cached && Date.now() - cached.ts < CONTEXT_FILE_CACHE_TTL) return cached.files
  try {
    const files = searchContextFiles(folder)
    debug(`[context-files] Found ${files.length} in ${folder}`)
    contextFileCache.set(folder, { files, ts: Date.now() })
    return files
  } catch (error) {
    debug(`[context-files] Could not search ${folder}:`, error)
    return []
  }
}

/** The app writes the warehouse guide into such files for other agents; its own are told it anyway. */
function saysMoreThanGuide(path: string): boolean {
  try {
    const text = decodeText(readRegularFileSync(path))
    return !text.includes(GUIDE_BEGIN) || placeGuideBlock(text, null).trim() !== ''
  } catch {
    return false
  }
}

/** On Linux, where drives are mounted at any place. One whose server is gone would hold up the whole process for ever. */
function listMountedDrives(): ReadonlySet<string> {
  try {
    const lines = readFileSync('/proc/self/mounts', 'utf8').split('\n')
    const unescape = (path: string) =>
      path.replace(/\\([0-7]{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8)))
    return new Set(lines.map((line) => unescape(line.split(' ')[1] ?? '')))
  } catch {
    return new Set()
  }
}

/** Level by level, so that it can end as soon as there are enough. */
function searchContextFiles(root: string): string[] {
  const drives = listMountedDrives()
  const found: string[] = []
  let level = ['']
  let searched = 0
  while (level.length && found.length < MAX_CONTEXT_FILES) {
    const files: string[] = []
    const nextLevel: string[] = []
    for (const folder of level) {
      if (++searched > MAX_SEARCHED_FOLDERS) break
      for (const entry of readFolder(root, folder)) {
        if (entry.isDirectory()) {
          const isSearched =
            !EXCLUDED_DIRECTORIES.has(entry.name) && !drives.has(join(root, folder, entry.name))
          if (isSearched) nextLevel.push(`${folder}${entry.name}/`)
        } else if (
          entry.name.toLowerCase() === 'agents.md' &&
          saysMoreThanGuide(join(root, folder, entry.name))
        ) {
          files.push(folder + entry.name)
        }
      }
    }
    found.push(...files.sort((a, b) => a.localeCompare(b)))
    level = searched > MAX_SEARCHED_FOLDERS ? [] : nextLevel
  }
  return found.slice(0, MAX_CONTEXT_FILES)
}

function readFolder(root: string, folder: string): Dirent[] {
  try {
    return readdirSync(join(root, folder), { withFileTypes: true })
  } catch (error) {
    // A folder that this user may not read hides only its own files.
    if (folder) return []
    throw error
  }
}

export function getProjectContextFilesPrompt(workingDirectory?: string): string {
  const files = workingDirectory ? findAllProjectContextFiles(workingDirectory) : []
  if (!files.length) return ''
  return [
    '',
    `<project_context_files working_directory="${workingDirectory}">`,
    ...files.map((file) => `- ${file}${file.includes('/') ? '' : ' (root)'}`),
    '</project_context_files>',
  ].join('\n')
}
