/*
 * Checks Git Bash and the Visual C++ runtime on Windows and leaves the results in `process.env`,
 * where later code and child processes can read them. On other systems it does nothing.
 */
import { checkVCRedistInstalled } from '@lumet/server-core/services/vc-runtime'
import { validateGitBashPath } from '@lumet/server-core/services/git/git-bash'
import { clearGitBashPath, getGitBashPath } from '@lumet/shared/config/app-settings'
import { mainLog } from './logs/main-log'

/** What engines and pages have to know of a Windows machine before they start. */
export async function checkWindowsMachine(): Promise<void> {
  if (process.platform !== 'win32') return
  const stored = getGitBashPath()
  const gitBash = stored ? await validateGitBashPath(stored) : undefined
  // Uses the path that the check gave back. A stored path that fails is forgotten, and without a
  // stored one the variable stays as it was.
  if (gitBash?.valid) process.env.ORVAN_CODE_GIT_BASH_PATH = gitBash.path
  else if (gitBash) {
    clearGitBashPath()
    delete process.env.ORVAN_CODE_GIT_BASH_PATH
    mainLog.warn(`Cleared invalid persisted Git Bash path: ${stored}`)
  }
  const runtime = checkVCRedistInstalled()
  if (runtime.installed) return
  mainLog.warn('[vcredist]', runtime.message)
  process.env.LUMET_VCREDIST_MISSING = '1'
  if (runtime.downloadUrl) process.env.LUMET_VCREDIST_URL = runtime.downloadUrl
}
