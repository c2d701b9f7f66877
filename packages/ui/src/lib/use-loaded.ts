import { errorText } from '@lumet/core/error-text'
import { useEffect, useState } from 'react'

export interface Loaded<T> {
  value?: T
  error?: string
}

/** What the loader gives for the key; nothing while it runs. A late answer for an earlier key is dropped. */
export function useLoaded<T>(key: string, load: (key: string) => Promise<T>): Loaded<T> {
  const [loaded, setLoaded] = useState<Loaded<T> & { key: string }>()
  useEffect(() => {
    let isWanted = true
    load(key).then(
      (value) => isWanted && setLoaded({ key, value }),
      (error: unknown) => isWanted && setLoaded({ key, error: errorText(error) }),
    )
    return () => {
      isWanted = false
    }
  }, [key, load])
  return loaded?.key === key ? loaded : {}
}
