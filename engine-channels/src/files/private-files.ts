import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { chmodSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

/** Makes the folder and keeps others out of it. */
export function makePrivateFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  try {
    chmodSync(folder, 0o700)
  } catch {
    // Somebody else's folder: its files are still ours alone.
  }
}

/** Replaces a file that only its owner may read, in one step, and makes its folder. */
export function writePrivateFile(path: string, content: string): void {
  makePrivateFolder(dirname(path))
  atomicWriteFileSync(path, content, { mode: 0o600 })
}
