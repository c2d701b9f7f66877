import { errorText } from '@lumet/core/error-text'
import { useEffect, useState } from 'react'

export interface Loaded<T> {
  value?: T
  error?: string
}

/**
 * What the loader gives for the key; nothing while it runs. A late answer for an earlier key is dropped; a loader that has
 * not begun yet may take the signal and leave it. For another version it is loaded again, and stays as it is meanwhile.
 */
export function useLoaded<T>(
  key: string,
  load: (key: string, signal: AbortSignal) => Promise<T>,
  version?: number,
): Loaded<T> {
  const [loaded, setLoaded] = useState<Loaded<T> & { key: string }>()
  useEffect(() => {
    const leaving = new AbortController()
    const { signal } = leaving
    load(key, signal).then(
      (value) => !signal.aborted && setLoaded({ key, value }),
      (error: unknown) => !signal.aborted && setLoaded({ key, error: errorText(error) }),
    )
    return () => leaving.abort()
  }, [key, load, version])
  return loaded?.key === key ? loaded : {}
}
