import type { DirectoryListingResult } from '@lumet/shared/protocol/file-requests'
import { useCallback, useEffect, useState } from 'react'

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

  const show = useCallback(async (request: Promise<DirectoryListingResult>) => {
    setLoading(true)
    setError(undefined)
    try {
      const listing = await request
      setListing(listing)
      return listing
    } catch (error) {
      setError((error instanceof Error && error.message) || 'Failed to list directory')
      return undefined
    } finally {
      setLoading(false)
    }
  }, [])
  useEffect(() => void show(listStart(initialPath)), [show, initialPath])

  return {
    /** The last folder that could be listed. */
    listing,
    isLoading,
    error,
    setError,
    /** Gives nothing for a folder that can't be listed. */
    goTo: (path: string) => show(window.desktopApi.listServerDirectory(path)),
  }
}
