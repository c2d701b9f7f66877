import { useEffect, useState } from 'react'

/** Until it is known, or when it can't be found out, paths are shown whole. */
export function useHomeDir(): string | undefined {
  const [homeDir, setHomeDir] = useState<string>()
  useEffect(() => {
    void window.desktopApi.getHomeDir().then(setHomeDir, () => {})
  }, [])
  return homeDir || undefined
}
