import { errorText } from '@lumet/core/error-text'
import { debug } from '@lumet/core/scoped-logger'
import { copyFileSync, linkSync, renameSync, rmSync, statSync } from 'node:fs'
import { getGoodCopyPath, keepGoodCopy } from './good-copy'
import { atomicWriteFileSync, findNameAside, moveAsideSync, safeJsonParse } from './json-files'
import { isFolder, readRegularFileSync } from './regular-files'
import { tellStorageProblem } from './storage-problems'

// How every store reads and replaces its file. Only a missing file is empty. One that holds something else than the
// store can use is damaged: it is set aside, and another takes its place. And one that can't be read at this moment, as
// when it is locked or its drive is away, will be readable again: nothing may be built on what it seems to hold.

/** The file could be read, but no store can use what stands in it. */
export class DamagedFileError extends Error {}

/** Says that a file or folder isn't there, in distinction to all that keeps one from looking. */
export function isMissingFileError(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException
  return code === 'ENOENT' || code === 'ENOTDIR'
}

/** Nothing for a missing file; raises for one that is damaged, or can't be read now. */
export function readTextIfPresent(path: string): string | undefined {
  try {
    return readRegularFileSync(path).toString()
  } catch (error) {
    if (isMissingFileError(error)) return undefined
    throw error
  }
}

/** As above, but a folder in the file's place, as containers make one for a file that they missed, counts as damage. */
function readTextOfFile(path: string): string | undefined {
  try {
    return readTextIfPresent(path)
  } catch (error) {
    if (isFolder(path)) throw new DamagedFileError(`${path} is a folder`)
    throw error
  }
}

type Check<Value> = ((value: unknown) => value is Value) | ((value: unknown) => boolean)

/** Nothing for a missing file. Raises a `DamagedFileError`, or the error that keeps the file from being read now. */
export function readStoredJson<Value>(path: string, isUsable: Check<Value>): Value | undefined {
  const text = readTextOfFile(path)
  if (text === undefined) return undefined
  let value: unknown
  try {
    value = safeJsonParse(text)
  } catch (error) {
    throw new DamagedFileError(`${path} is damaged: ${(error as Error).message}`)
  }
  if (!isUsable(value)) throw new DamagedFileError(`${path} holds something else than expected`)
  return value as Value
}

/** For what its user could not put together again: should the file be damaged one day, its last good content counts. */
interface KeepsCopy {
  keepsCopy?: boolean
}

/**
 * As above, but in place of a damaged file its last good copy counts, or nothing when the store keeps none. Whoever
 * replaces the damaged one keeps it beside the new one.
 */
export function loadStoredJson<Value>(
  path: string,
  isUsable: Check<Value>,
  { keepsCopy }: KeepsCopy = {},
): Value | undefined {
  try {
    return readAndCopy(path, isUsable, keepsCopy)
  } catch (error) {
    if (!(error instanceof DamagedFileError)) throw error
    debug(error.message)
    return keepsCopy ? readGoodCopy(path, isUsable) : undefined
  }
}

/**
 * For whoever only looks and writes nothing back: the last good copy also stands in for a file that can't be read at this
 * moment. Raises when there is none.
 */
export function peekStoredJson<Value>(
  path: string,
  isUsable: Check<Value>,
  { keepsCopy }: KeepsCopy = {},
): Value | undefined {
  try {
    return readAndCopy(path, isUsable, keepsCopy)
  } catch (error) {
    const copy = readGoodCopy(path, isUsable)
    if (copy === undefined && !(error instanceof DamagedFileError)) throw error
    debug(errorText(error))
    return copy
  }
}

function readAndCopy<Value>(path: string, isUsable: Check<Value>, keepsCopy?: boolean): Value | undefined {
  const value = readStoredJson(path, isUsable)
  if (keepsCopy) renewCopy(path, value)
  return value
}

/** Which state of a file its copy was last compared with. */
const copiedAt = new Map<string, number>()

/** Earlier versions left no copy, and agents and users write these files by hand, too. */
function renewCopy(path: string, value: unknown): void {
  const changedAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs
  if (changedAt === undefined || copiedAt.get(path) === changedAt) return
  copiedAt.set(path, changedAt)
  keepGoodCopy(path, JSON.stringify(value, null, 2))
}

function readGoodCopy<Value>(path: string, isUsable: Check<Value>): Value | undefined {
  try {
    return readStoredJson(getGoodCopyPath(path), isUsable)
  } catch (error) {
    debug(errorText(error))
    return undefined
  }
}

export interface ReplaceOptions extends KeepsCopy {
  mode?: number
}

/**
 * Writes a whole file over the old one, given as its value or, to be kept as it is, as its text. A damaged old one is
 * kept beside it. Raises, and touches nothing, when the old one can't be read now.
 */
export function replaceStoredJson(
  path: string,
  content: object | string,
  isUsable: (old: unknown) => boolean,
  { keepsCopy, ...options }: ReplaceOptions = {},
): void {
  const text = typeof content === 'string' ? content : JSON.stringify(content, null, 2)
  const write = (): void => atomicWriteFileSync(path, text, options)
  try {
    readStoredJson(path, isUsable)
    write()
  } catch (error) {
    if (!(error instanceof DamagedFileError)) throw error
    writeOverDamaged(path, write, keepsCopy && readGoodCopy(path, isUsable) !== undefined)
  }
  if (keepsCopy) keepGoodCopy(path, text)
}

/** Before another file takes the place of one that nobody can use. Gives the name that it is kept by. */
export function setDamagedAside(path: string): string {
  const keptAs = moveAsideSync(path)
  tellKept(path, keptAs)
  return keptAs
}

/**
 * The same with what writes the other file. At no time, also when this process is killed, is there no file: that would
 * count as an empty one, and the copy for nothing. `isRestored`: the other holds the last good content.
 */
export function writeOverDamaged(path: string, write: () => void, isRestored = false): void {
  if (isFolder(path)) return writeOverFolder(path, write, isRestored)
  const keptAs = findNameAside(path)
  try {
    linkOrCopy(path, keptAs)
    write()
  } catch (error) {
    rmSync(keptAs, { force: true })
    throw error
  }
  tellKept(path, keptAs, isRestored)
}

function writeOverFolder(path: string, write: () => void, isRestored: boolean): void {
  const keptAs = moveAsideSync(path)
  try {
    write()
  } catch (error) {
    renameSync(keptAs, path)
    throw error
  }
  tellKept(path, keptAs, isRestored)
}

function tellKept(path: string, keptAs: string, isRestored = false): void {
  console.warn(`${path} could not be used; it is kept as ${keptAs}`)
  tellStorageProblem({ kind: 'damaged', path, keptAs, ...(isRestored && { isRestored }) })
}

function linkOrCopy(from: string, to: string): void {
  try {
    linkSync(from, to)
  } catch {
    // Not every drive has links.
    copyFileSync(from, to)
  }
}
