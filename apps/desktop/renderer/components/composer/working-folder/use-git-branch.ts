import { useEffect, useState } from 'react'

/** The branch that is checked out in a folder; none outside of repositories, or while the answer is on its way. */
export function useGitBranch(folder: string | undefined): string | undefined {
  const [answer, setAnswer] = useState<{ folder: string; branch: string | null }>()
  useEffect(() => {
    if (!folder) return
    let isCurrent = true
    void window.desktopApi
      .getGitBranch(folder)
      .catch(() => null)
      .then((branch) => isCurrent && setAnswer({ folder, branch }))
    return () => {
      isCurrent = false
    }
  }, [folder])
  return (answer?.folder === folder && answer?.branch) || undefined
}
