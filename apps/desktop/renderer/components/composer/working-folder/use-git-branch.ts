import { useEffect, useState } from 'react'

/**
 * The branch that is checked out in a folder; none outside of repositories, or while the first answer is on its way. The
 * chat's agent may have changed it once its work ends, and the user in other programs.
 */
export function useGitBranch(folder: string | undefined, isAtWork: boolean | undefined): string | undefined {
  const [answer, setAnswer] = useState<{ folder: string; branch: string | null }>()
  useEffect(() => {
    if (!folder) return
    let isCurrent = true
    const read = () =>
      void window.desktopApi
        .getGitBranch(folder)
        .catch(() => null)
        .then((branch) => isCurrent && setAnswer({ folder, branch }))
    read()
    window.addEventListener('focus', read)
    return () => {
      isCurrent = false
      window.removeEventListener('focus', read)
    }
  }, [folder, isAtWork])
  return (answer?.folder === folder && answer?.branch) || undefined
}
