import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Gives what git wrote, trimmed. Its error carries git's own words as `stderr`. */
export async function runGit(folder: string, args: string[], timeoutMs = 60_000): Promise<string> {
  // Starting a program in a folder that hangs would hold up this one.
  await untilAnswering(folder)
  const { stdout } = await promisify(execFile)('git', args, { cwd: folder, timeout: timeoutMs })
  return stdout.trim()
}

/** The first line of what git says, which names the reason. */
export function getGitErrorMessage(error: unknown): string {
  const { stderr, message } = (error ?? {}) as { stderr?: string; message?: string }
  return stderr?.trim().split('\n')[0]?.trim() || message?.trim() || String(error)
}

/** Null outside a repository, and for a checkout that stands on no branch. */
export async function getCurrentBranch(folder: string): Promise<string | null> {
  try {
    const branch = await runGit(folder, ['rev-parse', '--abbrev-ref', 'HEAD'], 5000)
    return branch && branch !== 'HEAD' ? branch : null
  } catch {
    return null
  }
}
