/*
 * Asks the desktop bridge about Git Bash and keeps the answer with the flags and the error that a
 * form needs. The check on mount only records its result; onFound is called after a recheck that
 * finds the shell or a path that is accepted. A check that fails sets no error and leaves the last
 * known status in place.
 */
import type { GitBashStatus } from '@lumet/shared/protocol/app-requests'
import { useEffect, useState } from 'react'

interface GitBashState {
  status?: GitBashStatus
  /** The first check, which starts with the hook. */
  isChecking: boolean
  isRechecking: boolean
  errorMessage?: string
}

/** On Windows the server looks for the agent's shell, and keeps what it finds or is given. */
export function useGitBash({ onFound }: { onFound: () => void }) {
  const [state, setState] = useState<GitBashState>({ isChecking: true, isRechecking: false })
  // Merges into the latest state, not the rendered one, because answers arrive after other changes
  // may have been made.
  const change = (changes: Partial<GitBashState>) => setState((latest) => ({ ...latest, ...changes }))

  useEffect(() => {
    window.desktopApi.checkGitBash().then(
      (status) => change({ status, isChecking: false }),
      () => change({ isChecking: false }),
    )
  }, [])

  return {
    ...state,
    handleBrowseGitBash: () => window.desktopApi.browseForGitBash(),
    handleClearError: () => change({ errorMessage: undefined }),
    handleRecheckGitBash: async () => {
      change({ isRechecking: true })
      const status = await window.desktopApi.checkGitBash().catch(() => undefined)
      // The status is spread in only if there is one; a plain undefined would wipe out what an
      // earlier check had found.
      change({ isRechecking: false, ...(status && { status }) })
      if (status?.found) onFound()
    },
    handleUseGitBashPath: async (path: string) => {
      // A rejected call takes the shape of a refusal, so that one branch handles both.
      const result = await window.desktopApi
        .setGitBashPath(path)
        .catch((error: Error) => ({ success: false, error: error.message }))
      if (!result.success) return change({ errorMessage: result.error || 'Invalid path' })
      // The accepted path counts as found without another check. The 'win32' stands only if no
      // status ever arrived, since the latest status is spread over it.
      setState((latest) => ({
        ...latest,
        errorMessage: undefined,
        status: { platform: 'win32', ...latest.status, found: true, path },
      }))
      onFound()
    },
  }
}
