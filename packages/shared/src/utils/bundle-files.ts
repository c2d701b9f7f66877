import { readRegularFileSync } from './regular-files'
import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { isPathWithinDirectoryForCreation } from './path-containment'
import type { BundleFile } from './bundle-file'

export const MAX_BUNDLE_SIZE_BYTES = 100 * 1024 * 1024

export interface CollectOptions {
  /** Names, at any depth. */
  skipFiles?: ReadonlySet<string>
  skipDirs?: ReadonlySet<string>
}

export function collectDirectoryFiles(folder: string, options: CollectOptions = {}): BundleFile[] {
  return listDirectoryFiles(folder, options).flatMap((relativePath) => {
    const path = join(folder, relativePath)
    try {
      const content = readRegularFileSync(path)
      return [{ relativePath, contentBase64: content.toString('base64'), size: content.length }]
    } catch (error) {
      debug(`[bundle-files] Failed to read file ${path}:`, error)
      return []
    }
  })
}

/** What the files would add up to, to be asked before they are all read into memory. */
export function measureDirectoryFiles(folder: string, options: CollectOptions = {}): number {
  const sizes = listDirectoryFiles(folder, options).map(
    (relativePath) => statSync(join(folder, relativePath), { throwIfNoEntry: false })?.size ?? 0,
  )
  return sizes.reduce((total, size) => total + size, 0)
}

/** Links are not followed, and hidden entries stay at home. */
function listDirectoryFiles(folder: string, options: CollectOptions): string[] {
  if (!existsSync(folder)) return []
  const walk = (parent: string): string[] =>
    readdirSync(join(folder, parent), { withFileTypes: true }).flatMap((entry) => {
      if (entry.name.startsWith('.')) return []
      const path = parent ? `${parent}/${entry.name}` : entry.name
      if (entry.isDirectory()) return options.skipDirs?.has(entry.name) ? [] : walk(path)
      return entry.isFile() && !options.skipFiles?.has(entry.name) ? [path] : []
    })
  return walk('').sort((a, b) => a.localeCompare(b))
}

/** Why a file from outside is refused, or null when it is sound. */
export function validateBundleFile(file: unknown): string | null {
  const { relativePath: path, contentBase64, size } = (file ?? {}) as { [K in keyof BundleFile]?: unknown }
  if (typeof path !== 'string' || path === '') return 'Missing or invalid relativePath'
  if (path.split('/').includes('..')) return `Path traversal detected: ${path}`
  if (/^[/\\]/.test(path)) return `Absolute path not allowed: ${path}`
  if (path.includes('\\')) return `Backslash path separator not allowed: ${path}`
  if (path.includes('//')) return `Invalid path (double slash): ${path}`
  if (typeof contentBase64 !== 'string') return `Invalid contentBase64 for ${path}`
  if (typeof size !== 'number' || !(size >= 0)) return `Invalid size for ${path}`
  if (/[^A-Za-z0-9+/]/.test(contentBase64.replace(/={1,2}$/, '')))
    return `Invalid base64 encoding for ${path}`
  const actual = Buffer.byteLength(contentBase64, 'base64')
  return actual === size ? null : `Size mismatch for ${path}: declared ${size}, actual ${actual}`
}

/** Fails at the first file that is refused; those before it stay written. Others have their turn between two files. */
export async function restoreFiles(targetFolder: string, files: readonly BundleFile[]): Promise<void> {
  const target = resolve(targetFolder)
  for (const file of files) {
    const refusal = validateBundleFile(file)
    if (refusal) throw new Error(`Invalid bundle file: ${refusal}`)
    const path = resolve(target, file.relativePath)
    if (!isPathWithinDirectoryForCreation(path, target)) {
      throw new Error(`Path escapes target directory: ${file.relativePath}`)
    }
    mkdirSync(dirname(path), { recursive: true })
    const content = Buffer.from(file.contentBase64, 'base64')
    // A bundle doesn't say which of its files are programs, such as the scripts of a skill.
    const isProgram = /^(#!|\x7fELF|\xcf\xfa\xed\xfe)/.test(content.toString('latin1', 0, 4))
    await writeFile(path, content, { mode: isProgram ? 0o777 : 0o666 })
  }
}
