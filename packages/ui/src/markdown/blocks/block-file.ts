import { use, useCallback } from 'react'
import { useLoaded } from '../../lib/use-loaded'
import { MarkdownContext } from '../markdown-context'

/** Files that a text names without a whole path lie in its folder: for an answer, the session's own. */
export function resolveBlockPath(path: string, folder?: string): string {
  const isWhole = /^([/\\~]|[a-z]:|[a-z][a-z0-9+.-]+:)/i.test(path)
  if (isWhole || !folder) return path
  const [steps = ''] = /^(\.\.?[/\\])*/.exec(path) ?? []
  const up = steps.split('..').length - 1
  const parts = folder.replace(/[/\\]+$/, '').split(/(?=[/\\])/)
  return `${parts.slice(0, parts.length - up).join('')}/${path.slice(steps.length)}`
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
