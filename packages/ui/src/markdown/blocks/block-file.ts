import { use, useCallback } from 'react'
import { useLoaded } from '../../lib/use-loaded'
import { MarkdownContext } from '../markdown-context'

/** Files that a block names without a folder lie in the session's own. */
function resolveBlockPath(path: string, folder?: string): string {
  const isWhole = /^([/\\~]|[a-z]:|[a-z][a-z0-9+.-]+:)/i.test(path)
  return isWhole || !folder ? path : `${folder.replace(/[/\\]+$/, '')}/${path.replace(/^\.[/\\]/, '')}`
}

export function useBlockPath(): (path: string) => string {
  const { folder } = use(MarkdownContext)
  return useCallback((path: string) => resolveBlockPath(path, folder), [folder])
}

/** What the host reads from a block's file; a host that can't read says so. */
export function useBlockFile<T>(path: string, read: ((path: string) => Promise<T>) | undefined) {
  const resolve = useBlockPath()
  const load = useCallback(
    (name: string) => (read ? read(resolve(name)) : Promise.reject(new Error(`${name} cannot be read here`))),
    [read, resolve],
  )
  return useLoaded(path, load)
}
