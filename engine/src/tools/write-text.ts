import { decodeText, hasUtf8Mark } from '@lumet/core/decode-text'
import { isLink } from '@lumet/shared/utils/path-containment'
import { readRegularFileSync } from '@lumet/shared/utils/regular-files'
import {
  existsSync,
  mkdirSync,
  realpathSync,
  statSync,
  truncateSync,
  writeFileSync,
  type Stats,
} from 'node:fs'
import { basename, dirname } from 'node:path'
import { atomicWriteFileSync, removeLeftoversSync } from '@lumet/shared/utils/json-files'
import { asRecord, readMergedSettings } from '../settings/settings-file'
import { losesLogin } from './hidden-logins'
import { stampOf } from './seen-files'
import { BYTE_ORDER_MARK, encodeLike } from './text-encoding'

export function readIfExists(path: string): string | null {
  return existsSync(path) ? decodeText(readRegularFileSync(path)) : null
}

/** An existing file keeps its encoding; a new one gets that of the settings. */
function encode(text: string, path: string, cwd: string, keptGaps?: number[]): string | Uint8Array {
  const before = existsSync(path) ? readRegularFileSync(path) : undefined
  const isMarked = before?.length
    ? hasUtf8Mark(before)
    : asRecord(readMergedSettings(cwd).general).defaultFileEncoding === 'utf-8-bom'
  const marked = isMarked && !text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK + text : text
  return before ? encodeLike(path, before, marked, keptGaps) : marked
}

/** An engine that was killed while it wrote a large file leaves as large a one beside it. */
function removeLeftoversOf(path: string): void {
  try {
    removeLeftoversSync(dirname(path), `${basename(path)}.`)
  } catch {
    // Whoever may not list or change the folder may still write the file.
  }
}

/** With another file in its place, its owner could not change it any more, or its other names would keep the old text. */
function isShared({ uid, gid, nlink }: Stats): boolean {
  return nlink > 1 || uid !== (process.getuid?.() ?? uid) || gid !== (process.getgid?.() ?? gid)
}

/** Closed folders, files that are mounted alone, names with no room for an ending, drives that know no modes. */
const CAN_NOT_REPLACE = /^(EACCES|EBUSY|EEXIST|EINVAL|ENAMETOOLONG|ENOTSUP|EPERM)$/

function writeInPlace(path: string, data: string | Uint8Array): void {
  if (!existsSync(path)) return writeFileSync(path, data, { flag: 'wx' })
  const before = readRegularFileSync(path)
  const write = (content: string | Uint8Array) => {
    writeFileSync(path, content, { flag: 'r+' })
    truncateSync(path, Buffer.byteLength(content))
  }
  try {
    write(data)
  } catch (error) {
    // A full disk still has room for what stood there.
    write(before)
    throw error
  }
}

interface WriteOptions {
  stamp?: string
  /** Which bytes of a damaged file remain between the parts of the text. */
  keptGaps?: number[]
  /** Asked before anything is changed. */
  isWanted?: () => boolean
}

/**
 * Replaces the file in one step where that can be done, the one behind a link included. Fails when it no longer is as it
 * was at the given stamp: a large one takes seconds, in which others may write to it.
 */
export function writeText(
  path: string,
  text: string,
  cwd: string,
  { stamp = stampOf(path), keptGaps, isWanted = () => true }: WriteOptions = {},
): void {
  const beforeReplace = () => {
    if (!isWanted()) throw new Error('Stopped')
    if (stampOf(path) !== stamp) throw new Error(`${path} was changed just now. Try again.`)
  }
  // Who moved it looks for nothing where it was.
  if (!existsSync(cwd)) throw new Error(`The folder ${cwd} does not exist`)
  if (losesLogin(path, text, () => readIfExists(path)))
    throw new Error(
      `${path} would lose a login that is hidden from you. Change other parts of it with \`edit\`.`,
    )
  // Its drive may be away, and the link would be lost.
  if (isLink(path) && !existsSync(path)) throw new Error(`${path} is a link to a file that is not there`)
  const data = encode(text, path, cwd, keptGaps)
  mkdirSync(dirname(path), { recursive: true })
  const target = existsSync(path) ? realpathSync(path) : path
  const stats = statSync(target, { throwIfNoEntry: false })
  // A new file could take its place all the same.
  if (stats && (stats.mode & 0o222) === 0) throw new Error(`${path} is read-only`)
  removeLeftoversOf(target)
  try {
    if (!stats || !isShared(stats)) return atomicWriteFileSync(target, data, { beforeReplace })
  } catch (error) {
    if (!CAN_NOT_REPLACE.test((error as NodeJS.ErrnoException).code ?? '')) throw error
  }
  beforeReplace()
  writeInPlace(target, data)
}
