import type { DirectoryListingResult } from '@lumet/shared/protocol/file-requests'
import { useCallback, useEffect, useRef, useState } from 'react'

/** Where to begin: a server that doesn't tell its home still knows "~", or at least has a root. */
async function listStart(initialPath?: string): Promise<DirectoryListingResult> {
  const list = (path: string) => window.desktopApi.listServerDirectory(path)
  if (initialPath) return list(initialPath)
  return window.desktopApi
    .getServerHomeDir()
    .then(list)
    .catch(() => list('~'))
    .catch(() => list('/'))
}

/** Walks through the folders of the workspace's server. */
export function useServerFolders(initialPath?: string) {
  const [listing, setListing] = useState<DirectoryListingResult>()
  const [isLoading, setLoading] = useState(true)
  const [error, setError] = useState<string>()

  const last = useRef<Promise<DirectoryListingResult>>(undefined)
  const show = useCallback(async (request: Promise<DirectoryListingResult>) => {
    last.current = request
    setLoading(true)
    setError(undefined)
    const result = await request.catch((error: unknown) => ({
      error: (error instanceof Error && error.message) || 'Failed to list directory',
    }))
    // The user has gone on meanwhile.
    if (last.current !== request) return undefined
    setLoading(false)
    if ('error' in result) return void setError(result.error)
    setListing(result)
    return result
  }, [])
  useEffect(() => {
    void show(listStart(initialPath))
    // Nothing is chosen by an answer that comes after the dialog was cancelled.
    return () => void (last.current = undefined)
  }, [show, initialPath])

  return {
    /** The last folder that could be listed. */
    listing,
    isLoading,
    error,
    setError,
    /** Gives nothing for a folder that can't be listed, or that the user has left again. */
    goTo: (path: string) => show(window.desktopApi.listServerDirectory(path)),
  }
}
