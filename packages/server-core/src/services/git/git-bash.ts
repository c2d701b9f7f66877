/*
 * Finds the `bash.exe` for the agent engine on Windows and records it in the app settings and in
 * this process's environment. `findGitBash` goes through the stored path, the usual folders and
 * what `where` reports; the first that passes `validateGitBashPath` goes to `useGitBash`. When
 * none passes, both records are cleared.
 */
import { execFile } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { win32 } from 'node:path'
import { promisify } from 'node:util'
import { readTypedPath } from '@lumet/core/typed-path'
import { clearGitBashPath, getGitBashPath, setGitBashPath } from '@lumet/shared/config/app-settings'
import type { GitBashStatus } from '@lumet/shared/protocol/app-requests'

export type GitBashValidation = { valid: true; path: string } | { valid: false; error: string }

export function isGitBashExecutablePath(path: string): boolean {
  // The name must be whole: `mybash.exe` fails, while a bare `bash.exe` passes, in either case of
  // letters.
  return /(^|[/\\])bash\.exe$/i.test(path.trim())
}

export async function validateGitBashPath(givenPath: string): Promise<GitBashValidation> {
  const path = readTypedPath(givenPath)
  // The name is checked first, so a path to another program never reaches the disk.
  if (!isGitBashExecutablePath(path)) return { valid: false, error: 'Path must point to bash.exe' }
  try {
    if ((await stat(path)).isFile()) return { valid: true, path }
    return { valid: false, error: 'Path must point to a file' }
  } catch {
    return { valid: false, error: 'File does not exist at the specified path' }
  }
}

/** The shell of all engines that are started from now on. */
export function useGitBash(path: string): void {
  setGitBashPath(path)
  // Child processes inherit this environment unless they are given their own, so engines already
  // running keep the former value.
  process.env.ORVAN_CODE_GIT_BASH_PATH = path
}

/** Only Windows needs one: there the agent engine has no other shell for its commands. */
export async function findGitBash(): Promise<GitBashStatus> {
  const { platform } = process
  if (platform !== 'win32') return { found: true, path: null, platform }

  const stored = getGitBashPath()
  // The order is the preference: a stored path that still passes wins over the others. The list is
  // complete, with the answer of `where`, before the first check.
  for (const path of [stored, ...getUsualPaths(), await askWindows()]) {
    const check = path ? await validateGitBashPath(path) : undefined
    if (!check?.valid) continue
    useGitBash(check.path)
    return { found: true, path: check.path, platform }
  }
  if (stored) clearGitBashPath()
  delete process.env.ORVAN_CODE_GIT_BASH_PATH
  return { found: false, path: null, platform }
}

function getUsualPaths(): string[] {
  const { LOCALAPPDATA = '', PROGRAMFILES = '' } = process.env
  const folders = [
    'C:\\Program Files',
    'C:\\Program Files (x86)',
    win32.join(LOCALAPPDATA, 'Programs'),
    PROGRAMFILES,
  ]
  return folders.map((folder) => win32.join(folder, 'Git', 'bin', 'bash.exe'))
}

/** Windows may know another bash, which belongs to its Linux subsystem. */
async function askWindows(): Promise<string | undefined> {
  try {
    // `where` exits with an error when it finds nothing; that rejects and, like a run beyond five
    // seconds, ends as undefined.
    const { stdout } = await promisify(execFile)('where', ['bash'], { timeout: 5000 })
    return stdout
      .split('\n')
      .map((line) => line.trim())
      .find((line) => /git/i.test(line))
  } catch {
    return undefined
  }
}
